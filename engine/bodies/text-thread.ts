/** The thread of `TextReader`. */
import { parentPort, workerData } from 'node:worker_threads';
import { ObjectIds } from '../ids';
import { readMessages, type MessageToRead } from './read-texts';
import type { TextThreadData } from './text-reader';

const { emailAddress, ...data } = workerData as TextThreadData;
const options = { ...data, ids: new ObjectIds(emailAddress) };

/**
 * Each batch waits for the one before it, so the answers leave in the order of the questions,
 * though reading is asynchronous and a short batch could overtake.
 */
let last = Promise.resolve();

parentPort!.on('message', (messages: readonly MessageToRead[]) => {
  last = last.then(async () => parentPort!.postMessage(await readMessages(messages, options)));
});
