/** A shallow copy without the members named. */
export function fastOmit<Props extends object, Key extends string>(
  props: Props,
  without: readonly Key[],
): Omit<Props, Key> {
  const kept = { ...props } as Record<string, unknown>;
  for (const key of without) delete kept[key];
  return kept as Omit<Props, Key>;
}

/** One member per element, each true. */
export function toSet(list?: readonly unknown[] | null): Record<string, true> {
  return Object.fromEntries((list ?? []).map(element => [String(element), true]));
}

export function isHash(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
