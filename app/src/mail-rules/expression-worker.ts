import type { MatchRequest } from './expression-matcher';

/** Seldom enough to cost nothing, often enough to tell slow expressions from endless ones. */
const SIGN_OF_LIFE_MS = 100;

/** A thread of its own: whoever waits for it can end it in the middle of an expression. */
const page = self as unknown as Pick<Worker, 'postMessage' | 'addEventListener'>;

page.addEventListener('message', ({ data }: MessageEvent<MatchRequest>) => {
  let lastSign = performance.now();
  const matches = data.texts.map(ofOne => {
    const isMatch = ofOne.some(text => new RegExp(data.expression, 'gi').test(text));
    if (performance.now() - lastSign > SIGN_OF_LIFE_MS) {
      page.postMessage('on the way');
      lastSign = performance.now();
    }
    return isMatch;
  });
  page.postMessage(matches);
});
page.postMessage('ready');
