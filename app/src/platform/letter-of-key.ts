/** The capital letter that a key has for shortcuts: the same while a Russian, Greek or Hebrew layout is on. */
export const letterOfKey = ({ keyCode }: Pick<KeyboardEvent, 'keyCode'>): string =>
  String.fromCharCode(keyCode);
