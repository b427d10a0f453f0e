/**
 * Whether a key belongs to a word that an input method puts together. Safari tells of the key that ends such a word
 * after the word's end: then only the code gives it away.
 */
export const isComposing = (event: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>): boolean =>
  event.isComposing || event.keyCode === 229;
