/** A model gives its JSON form; ids and plain JSON values stand for themselves. */
export function jsonFormOf(value: unknown): unknown {
  const toJSON = (value as { toJSON?: unknown } | null | undefined)?.toJSON;
  return typeof toJSON === 'function' ? toJSON.call(value) : value;
}
