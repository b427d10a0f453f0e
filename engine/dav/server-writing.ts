/** A text that was sent, and what the server had after it. */
interface Writing {
  readonly text: string;
  readonly now: string;
}

/** By the objects' ids: events until the engine ends, all else as long as further changes of it may wait. */
const writings = new Map<string, Writing>();

/** Servers turn an end into a length, or name time zones and telephones in their own way. */
export function noteWriting(objectId: string, writing: Writing): void {
  if (writing.now !== writing.text) writings.set(objectId, writing);
  else writings.delete(objectId);
}

export const writingOf = (objectId: string) => writings.get(objectId);

export const forgetWriting = (objectId: string) => writings.delete(objectId);
