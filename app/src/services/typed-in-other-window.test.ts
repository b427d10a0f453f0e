// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';

vi.mock('../flux/stores/drafts/typed-text', () => ({ keepInDraft: async () => {} }));
const { goOnWithTypedText, whenTypedTextIsHere } = await import('./typed-in-other-window');

it('keeps no window open for a text that nobody waits for any more', async () => {
  const stop = goOnWithTypedText('trees', true);
  const arrival = whenTypedTextIsHere();
  stop();
  await arrival;
  expect(whenTypedTextIsHere()).toBeUndefined();
});
