/**
 * The program of a reader process: answers one query after the other, in their order.
 * Arguments: the database file and the lane. It ends when the main process lets go of it.
 */
import type { Lane, Query, ReaderMessage } from './query';
import { ReadOnlyDatabase } from './read-only-database';

const [path, lane] = process.argv.slice(2) as [string, Lane];
const database = new ReadOnlyDatabase(path, lane);
const send = (message: ReaderMessage) => process.send!(message);

let last: Promise<unknown> = Promise.resolve();
process.on('message', (query: Query) => {
  last = last.then(() => answer(query));
});
send({ form: 'ready' });

async function answer(query: Query) {
  try {
    send({ form: 'answer', answer: await database.run(query) });
  } catch (error) {
    send({ form: 'failure', message: (error as Error).message });
  }
}
