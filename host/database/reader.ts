/**
 * The program of a reader process: answers one query after the other, in their order.
 * Arguments: the database file and the kind of reader. It ends when the main process lets go of it.
 */
import Database from 'better-sqlite3';
import type { Query, ReaderKind, ReaderMessage } from './query';
import { ReadOnlyDatabase } from './read-only-database';

const [path, kind] = process.argv.slice(2) as [string, ReaderKind];
const database = new ReadOnlyDatabase(path, kind);
const send = (message: ReaderMessage) => process.send!(message);

let last: Promise<unknown> = Promise.resolve();
process.on('message', (query: Query) => {
  last = last.then(() => answer(query));
});
// A process in which the database's library cannot load never gets it, even when it is there again: it has to end here.
new Database(':memory:').close();
send({ form: 'ready' });

async function answer(query: Query) {
  try {
    send({ form: 'answer', answer: await database.run(query) });
  } catch (error) {
    send({ form: 'failure', message: (error as Error).message });
  }
}
