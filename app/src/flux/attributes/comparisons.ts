/**
 * The comparators of matchers, worked out on a model in memory. Live lists decide with them whether
 * a changed object still belongs, so they have to come to the database's answer.
 */
export type Comparator =
  | '='
  | '!='
  | '<'
  | '>'
  | '<='
  | '>='
  | 'in'
  | 'not in'
  | 'contains'
  | 'containsAny'
  | 'startsWith'
  | 'like';

type Comparison = (modelValue: unknown, value: unknown) => boolean;

export const comparisons: Readonly<Record<Comparator, Comparison>> = {
  '=': isLooselyEqual,
  '!=': (modelValue, value) => !isLooselyEqual(modelValue, value),
  // The language's own order does what is wanted: texts by character, all else as numbers, dates
  // by their time. The casts only let it.
  '<': (modelValue, value) => (modelValue as number) < (value as number),
  '>': (modelValue, value) => (modelValue as number) > (value as number),
  '<=': (modelValue, value) => (modelValue as number) <= (value as number),
  '>=': (modelValue, value) => (modelValue as number) >= (value as number),
  in: isIn,
  'not in': (modelValue, value) => !isIn(modelValue, value),
  contains: hasItem,
  // Without a list of its own for each model: changes come by the thousand, and many lists ask.
  containsAny: (modelValue, value) => listOf(value).some(item => hasItem(modelValue, item)),
  startsWith: (modelValue, value) =>
    typeof modelValue === 'string' && modelValue.startsWith(String(value)),
  like: (modelValue, value) =>
    typeof modelValue === 'string' && likePattern(String(value)).test(modelValue),
};

/** The id of a model; an id stands for itself. */
export function idOf(value: unknown): unknown {
  return (value as { id?: unknown } | null | undefined)?.id || value;
}

/** A plug-in that has emptied its value must no longer find the object by it. */
export function itemsToFind(items: unknown): readonly unknown[] {
  return listOf(items).filter(canBeFound);
}

const canBeFound = (item: unknown) =>
  (item as { hasValue?(): boolean } | null)?.hasValue?.() ?? true;

function hasItem(items: unknown, wanted: unknown): boolean {
  const id = idOf(wanted);
  return listOf(items).some(item => idOf(item) === id && canBeFound(item));
}

/** A column holds "5" and 5 alike, so a text and a number are compared by value. */
function isLooselyEqual(a: unknown, b: unknown): boolean {
  if (isOpaque(a) !== isOpaque(b)) return false;
  return a == b;
}

/** Dates, models and plain objects equal nothing but themselves. */
function isOpaque(value: unknown): boolean {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** In a long list each search takes time, and lists ask of thousands of models. */
const MANY = 50;
const sets = new WeakMap<readonly unknown[], ReadonlySet<unknown>>();

function isIn(modelValue: unknown, values: unknown): boolean {
  const list = listOf(values);
  if (list.length < MANY) return list.includes(modelValue);
  const set = sets.get(list) ?? new Set(list);
  sets.set(list, set);
  return set.has(modelValue);
}

function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The database's LIKE '%value%', where "%" and "_" in the value stand for any characters. */
function likePattern(value: string): RegExp {
  const pattern = value
    .replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&')
    .replaceAll('%', '.*')
    .replaceAll('_', '.');
  return new RegExp(pattern, 'is');
}
