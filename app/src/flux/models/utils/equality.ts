export interface EqualityOptions {
  /** Any two functions count as equal. */
  readonly functionsAreEqual?: boolean;
  /** Members that are not compared, at any depth. They still count when members are counted. */
  readonly ignoreKeys?: readonly string[];
  readonly logWhenFalse?: boolean;
}

/** Deep equality. */
export function isEqual(a: unknown, b: unknown, options: EqualityOptions = {}): boolean {
  const equal = _isEqual(a, b, [], [], options);
  if (!equal && options.logWhenFalse) console.log('isEqual is false', a, b, options);
  return equal;
}

/** For the properties and state of views: a new callback or id is no reason to draw again. */
export function isEqualReact(a: unknown, b: unknown, options: EqualityOptions = {}): boolean {
  return isEqual(a, b, {
    ...options,
    functionsAreEqual: true,
    ignoreKeys: [...(options.ignoreKeys ?? []), 'id'],
  });
}

/** The stacks hold the objects under comparison, so that circular ones come to an end. */
export function _isEqual(
  a: unknown,
  b: unknown,
  aStack: unknown[],
  bStack: unknown[],
  options: EqualityOptions,
): boolean {
  if (a === b) return a !== 0 || Object.is(a, b);
  if (a === null || b === null) return false;
  if (typeof a === 'function' && typeof b === 'function') return Boolean(options.functionsAreEqual);

  const kind = kindOf(a);
  if (kind !== kindOf(b)) return false;
  if (kind === '[object RegExp]') return String(a) === String(b);
  if (kind === '[object Date]') return Object.is(Number(a), Number(b));
  if (typeof a !== 'object' || typeof b !== 'object') return Object.is(a, b);
  if (Object.getPrototypeOf(a) !== Object.getPrototypeOf(b)) return false;

  const level = aStack.lastIndexOf(a);
  if (level !== -1) return bStack[level] === b;
  aStack.push(a);
  bStack.push(b);
  const equal = hasEqualContent(a!, b!, options.ignoreKeys ?? [], (itemOfA, itemOfB) =>
    _isEqual(itemOfA, itemOfB, aStack, bStack, options),
  );
  aStack.pop();
  bStack.pop();
  return equal;
}

function hasEqualContent(
  a: object,
  b: object,
  ignoreKeys: readonly string[],
  areEqual: (itemOfA: unknown, itemOfB: unknown) => boolean,
): boolean {
  if (Array.isArray(a) && Array.isArray(b)) {
    if (a.length !== b.length) return false;
    // From the end: lists mostly differ by what was added there.
    for (let i = a.length - 1; i >= 0; i--) {
      if (!areEqual(a[i], b[i])) return false;
    }
    return true;
  }
  // Sets and maps have no members to compare: without this all of them would be equal.
  if (isSetOrMap(a) && isSetOrMap(b)) return areEqual([...a], [...b]);

  const keys = Object.keys(a);
  if (keys.length !== Object.keys(b).length) return false;
  return keys.every(
    key =>
      ignoreKeys.includes(key) ||
      (Object.hasOwn(b, key) && areEqual(a[key as keyof object], b[key as keyof object])),
  );
}

function kindOf(value: unknown): string {
  return Object.prototype.toString.call(value);
}

function isSetOrMap(value: object): value is Iterable<unknown> {
  return value instanceof Set || value instanceof Map;
}
