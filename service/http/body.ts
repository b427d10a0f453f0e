import type { IncomingMessage } from 'node:http';
import { Refusal } from './refusal';

const USUAL_LIMIT = 4_000_000;

/** For people who have not signed in: many who each begin a large body could fill our memory. */
export const LIMIT_FOR_STRANGERS = 10_000;

/** Reading more of them at once keeps everybody waiting, and can fill the memory. */
const MOST_VALUES = 2_000_000;

/** What has to hold still when a body has come: whoever sends it can take minutes. */
const conditions = new WeakMap<IncomingMessage, (() => void)[]>();

/** @param check fails when the request is to be refused after all */
export function checkOnceRead(request: IncomingMessage, check: () => void): void {
  conditions.set(request, [...(conditions.get(request) ?? []), check]);
}

export async function readBody(
  request: IncomingMessage,
  limit: number = USUAL_LIMIT,
): Promise<Buffer> {
  const tooLarge = () => new Refusal(413, 'That is too large.');
  if (Number(request.headers['content-length']) > limit) throw tooLarge();
  const pieces: Buffer[] = [];
  let length = 0;
  // Whoever sends too much is to be told so, and not cut off.
  const received: AsyncIterable<Buffer> = request.iterator({ destroyOnReturn: false });
  for await (const piece of received) {
    length += piece.length;
    if (length > limit) throw tooLarge();
    pieces.push(piece);
  }
  for (const check of conditions.get(request) ?? []) check();
  return Buffer.concat(pieces);
}

/** The fields of a JSON object. Clients also announce JSON when they send nothing. */
export async function readJson(
  request: IncomingMessage,
  limit?: number,
): Promise<Readonly<Record<string, unknown>>> {
  const body = await readBody(request, limit);
  if (valuesIn(body) > MOST_VALUES) throw new Refusal(413, 'That has too many parts.');
  const text = body.toString('utf8');
  if (text.trim() === '') return {};
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new Refusal(400, 'The request is not JSON.');
  }
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new Refusal(400, 'The request is no JSON object.');
  }
  return value as Readonly<Record<string, unknown>>;
}

const [QUOTE, BACKSLASH, COMMA, LIST, OBJECT] = Buffer.from('"\\,[{');

/** Roughly. A text is one value, however long it is and whatever stands in it. */
function valuesIn(json: Buffer): number {
  let count = 0;
  let isInText = false;
  for (let at = 0; at < json.length; at++) {
    const letter = json[at];
    if (letter === BACKSLASH) at++;
    else if (letter === QUOTE) isInText = !isInText;
    else if (!isInText && (letter === COMMA || letter === LIST || letter === OBJECT)) count++;
  }
  return count;
}

/** What a page's form sends. */
export async function readForm(
  request: IncomingMessage,
  limit = 100_000,
): Promise<URLSearchParams> {
  return new URLSearchParams((await readBody(request, limit)).toString('utf8'));
}

/** A text of a request, or "" for whatever else stands there. */
export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
