/**
 * A deep copy, shared and circular objects included. `customizer` may replace each copied member.
 */
export function deepClone<Value>(
  object: Value,
  customizer?: (key: string, copy: unknown) => unknown,
): Value {
  const copies = new Map<object, object>();
  return copyOf(object) as Value;

  function copyOf(source: unknown): unknown {
    if (typeof source !== 'object' || source === null) return source;
    const known = copies.get(source);
    if (known) return known;

    const copy = emptyLike(source);
    copies.set(source, copy);
    for (const key of Object.keys(source)) {
      const member = copyOf(source[key as keyof object]);
      (copy as Record<string, unknown>)[key] = customizer ? customizer(key, member) : member;
    }
    return copy;
  }
}

function emptyLike(source: object): object {
  if (Array.isArray(source)) return [];
  if (source instanceof Date) return new Date(source.getTime());
  return Object.create(Object.getPrototypeOf(source));
}
