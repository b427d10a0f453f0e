import type { MatchRequest } from './expression-matcher';

/** A thread of its own: whoever waits for it can end it in the middle of an expression. */
const page = self as unknown as Pick<Worker, 'postMessage' | 'addEventListener'>;

page.addEventListener('message', ({ data }: MessageEvent<MatchRequest>) => {
  // One by one: when an answer stays away, the page knows which message it is about.
  for (const ofOne of data.texts) {
    page.postMessage(ofOne.some(text => new RegExp(data.expression, 'gi').test(text)));
  }
});
page.postMessage('ready');
