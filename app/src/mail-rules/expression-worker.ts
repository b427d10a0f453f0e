import type { MatchRequest } from './expression-matcher';

/** A thread of its own: whoever waits for it can end it in the middle of an expression. */
const page = self as unknown as Pick<Worker, 'postMessage' | 'addEventListener'>;

page.addEventListener('message', ({ data }: MessageEvent<MatchRequest>) => {
  const matches = data.texts.some(text => new RegExp(data.expression, 'gi').test(text));
  page.postMessage(matches);
});
page.postMessage('ready');
