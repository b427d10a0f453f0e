const EQUALS = 0x3d;
const NEWLINE = 0x0a;
const SPACE = 0x20;

/** The value of each hexadecimal digit by its character code, -1 for every other byte. */
const HEX_VALUES = Int8Array.from({ length: 256 }, (_, code) => {
  const digit = String.fromCharCode(code);
  return /[\dA-Fa-f]/.test(digit) ? parseInt(digit, 16) : -1;
});

/** The bytes of a part as they were before its mailer made them fit for the way. */
export function decodeTransfer(bytes: Buffer, encoding: string): Buffer {
  const name = encoding.trim().toLowerCase();
  if (name === 'base64') return decodeBase64(bytes.toString('latin1'));
  if (name === 'quoted-printable') return decodeQuotedPrintable(bytes);
  return bytes;
}

/** The same for what is too large to be held in memory. */
export async function* decodePieces(
  pieces: AsyncIterable<Buffer>,
  encoding: string,
): AsyncGenerator<Buffer> {
  const split = SPLITTERS[encoding.trim().toLowerCase()];
  if (!split) return yield* pieces;
  let rest: Buffer = Buffer.alloc(0);
  for await (const piece of pieces) {
    const [whole, left] = split(Buffer.concat([rest, piece]));
    rest = left;
    yield decodeTransfer(whole, encoding);
  }
  yield decodeTransfer(rest, encoding);
}

/** What can be decoded by itself, and what has to wait for the next piece. */
const SPLITTERS: Readonly<Partial<Record<string, (bytes: Buffer) => [Buffer, Buffer]>>> = {
  // Four characters are three bytes, wherever the lines end.
  base64(bytes) {
    let characters = 0;
    for (let i = 0; i < bytes.length; i++) if (bytes[i]! > SPACE) characters++;
    let end = bytes.length;
    for (let left = characters % 4; left > 0;) if (bytes[--end]! > SPACE) left--;
    return [bytes.subarray(0, end), bytes.subarray(end)];
  },
  'quoted-printable'(bytes) {
    const end = bytes.lastIndexOf(NEWLINE) + 1;
    return [bytes.subarray(0, end), bytes.subarray(end)];
  },
};

export function decodeBase64(text: string): Buffer {
  const padding = text.indexOf('=');
  const isWhole = padding === -1 || !/[^=\s]/.test(text.slice(padding));
  if (isWhole) return Buffer.from(text, 'base64');
  // Some programs put encoded pieces one after the other; the decoder stops after the first.
  return Buffer.concat(text.split(/=+/).map(piece => Buffer.from(piece, 'base64')));
}

/** Escapes that are none stay as they are. */
export function decodeQuotedPrintable(bytes: Buffer): Buffer {
  const result = Buffer.allocUnsafe(bytes.length);
  let length = 0;
  for (let i = 0; i < bytes.length; i++) {
    const byte = bytes[i];
    if (byte !== EQUALS) {
      result[length++] = byte;
      continue;
    }
    const high = HEX_VALUES[bytes[i + 1] ?? 0];
    const low = HEX_VALUES[bytes[i + 2] ?? 0];
    const lineEnd = high < 0 ? softLineEnd(bytes, i + 1) : -1;
    if (high >= 0 && low >= 0) {
      result[length++] = high * 16 + low;
      i += 2;
    } else if (lineEnd !== -1) {
      i = lineEnd;
    } else {
      result[length++] = byte;
    }
  }
  return result.subarray(0, length);
}

/** Where the line ends if only blanks follow: then "=" joins it to the next one. */
function softLineEnd(bytes: Buffer, start: number): number {
  let end = start;
  while (bytes[end] === 0x20 || bytes[end] === 0x09 || bytes[end] === 0x0d) end++;
  return end >= bytes.length || bytes[end] === NEWLINE ? end : -1;
}
