import { parentPort, workerData } from 'node:worker_threads';
import { appendStagedMessages } from './mbox-export';

// A failure ends the worker, and its owner hears of it.
const [stagingDir, mboxPath, exportedCount] = workerData as Parameters<typeof appendStagedMessages>;
parentPort!.postMessage(await appendStagedMessages(stagingDir, mboxPath, exportedCount));
