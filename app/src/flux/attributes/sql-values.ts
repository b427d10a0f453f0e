/** Values as they stand in the text of a statement: queries bind none, their text is their identity. */

export function quotedText(text: string): string {
  return `'${text.replaceAll("'", "''")}'`;
}

export function sqlValue(value: unknown, column: string): string {
  if (value === null || value === undefined) return 'null';
  if (typeof value === 'number') return String(value);
  if (typeof value === 'boolean') return value ? '1' : '0';
  if (value instanceof Date) return String(value.getTime() / 1000);
  if (isQuery(value)) return `(${value.sql()})`;
  if (Array.isArray(value)) return `(${value.map(item => listedText(item, column)).join(',')})`;
  return quotedText(String(value));
}

/** Stands for whatever it finds. */
function isQuery(value: unknown): value is { sql(): string } {
  return typeof (value as { sql?: unknown }).sql === 'function';
}

function listedText(item: unknown, column: string): string {
  if (typeof item !== 'string') throw new Error(`${column} value ${item} must be a string.`);
  return quotedText(item);
}
