const texts = new WeakMap<object, string>();

/**
 * The JSON of an object that does not change any more. Every row is written to the database and told
 * to the client; its text is made only once.
 */
export function jsonText(object: object): string {
  let text = texts.get(object);
  if (text === undefined) {
    text = JSON.stringify(object);
    texts.set(object, text);
  }
  return text;
}
