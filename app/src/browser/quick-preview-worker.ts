/*
 * Converts the attachment at the path in workerData and posts the HTML back.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { attachmentAsHTML } from './attachment-as-html';

parentPort!.postMessage(await attachmentAsHTML(workerData));
