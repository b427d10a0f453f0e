import { isHash } from '../flux/models/utils/plain-objects';

/** The same text for the same value, in whatever order the members of its objects stand. */
export function stableStringify(value: unknown): string {
  // No JSON text reads like that.
  if (value === undefined) return 'undefined';
  return JSON.stringify(value, (_key, part: unknown) => (isHash(part) ? inOrder(part) : part));
}

function inOrder(record: object): object {
  return Object.fromEntries(
    Object.entries(record).sort(([one], [other]) => (one < other ? -1 : 1)),
  );
}

export function valueOfText(text: string): unknown {
  return text === 'undefined' ? undefined : JSON.parse(text);
}
