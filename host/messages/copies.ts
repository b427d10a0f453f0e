import { ownFieldsOf } from '../../app/src/utils/error-fields';

/**
 * Values on their way between a page and the main process: copies in JSON, with marks for what
 * JSON cannot say. Errors arrive as plain objects with their own fields.
 */
export interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

const MARK = '$quenby';
const ABSENT = { [MARK]: 'absent' };

export function textOfValue(value: unknown, base64: Base64): string {
  return JSON.stringify(withMarks(value, base64));
}

export function valueOfText(text: string, base64: Base64): any {
  const value: unknown = JSON.parse(text);
  // Marks are rare, and a search in the text costs next to nothing beside a walk through the value.
  return text.includes(`"${MARK}"`) ? withoutMarks(value, base64) : value;
}

/** An error's own fields, "message" and "stack" among them. */
export function fieldsOfError(error: unknown): Record<string, unknown> {
  if (!(error instanceof Error)) return { message: String(error) };
  return { message: error.message, ...ownFieldsOf(error) };
}

/** The value itself when JSON can carry it as it is, which is the usual case and copies nothing. */
function withMarks(value: unknown, base64: Base64): unknown {
  if (value === undefined) return ABSENT;
  if (value === null || typeof value !== 'object') return value;
  if (ArrayBuffer.isView(value)) {
    const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
    return { [MARK]: 'bytes', data: base64.encode(bytes) };
  }
  if (value instanceof Error) return withMarks(fieldsOfError(value), base64);
  if ('toJSON' in value && typeof value.toJSON === 'function') {
    return withMarks(value.toJSON(''), base64);
  }
  if (Array.isArray(value)) return listWithMarks(value, base64);
  return objectWithMarks(value as Record<string, unknown>, base64);
}

function listWithMarks(list: readonly unknown[], base64: Base64): readonly unknown[] {
  let copy: unknown[] | undefined;
  for (let i = 0; i < list.length; i++) {
    const item = withMarks(list[i], base64);
    if (item !== list[i]) (copy ??= [...list])[i] = item;
  }
  return copy ?? list;
}

function objectWithMarks(object: Record<string, unknown>, base64: Base64): unknown {
  let copy: Record<string, unknown> | undefined;
  for (const key of Object.keys(object)) {
    // An absent member needs no mark: JSON leaves it out.
    if (object[key] === undefined) continue;
    const item = withMarks(object[key], base64);
    if (item !== object[key]) (copy ??= { ...object })[key] = item;
  }
  // Data that looks like one of our marks, perhaps on purpose, must come out as it went in.
  return MARK in object ? { [MARK]: 'data', data: copy ?? object } : (copy ?? object);
}

function withoutMarks(value: unknown, base64: Base64): unknown {
  if (value === null || typeof value !== 'object') return value;
  const object = value as Record<string, unknown>;
  switch (object[MARK]) {
    case 'absent':
      return undefined;
    case 'bytes':
      return base64.decode(object.data as string);
    case 'data':
      return membersWithoutMarks(object.data as Record<string, unknown>, base64);
    default:
      return membersWithoutMarks(object, base64);
  }
}

function membersWithoutMarks(object: Record<string, unknown>, base64: Base64): unknown {
  for (const key of Object.keys(object)) object[key] = withoutMarks(object[key], base64);
  return object;
}
