import type { CDPSession } from 'playwright-core';

/** A word of an input method that Enter ends, in Safari's order: the word is over before the key is told of. */
export async function composeInSafari(input: CDPSession, word: string): Promise<void> {
  const end = { selectionStart: word.length, selectionEnd: word.length };
  await input.send('Input.imeSetComposition', { text: word, ...end });
  await input.send('Input.insertText', { text: word });
  const key = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 229 };
  await input.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
  await input.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
}
