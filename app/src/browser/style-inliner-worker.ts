/*
 * Answers each HTML text it is sent with its inlined form.
 */
import { parentPort } from 'node:worker_threads';
import { inlineStyles } from './style-inliner';

parentPort!.on('message', (html: string) => parentPort!.postMessage(inlineStyles(html)));
