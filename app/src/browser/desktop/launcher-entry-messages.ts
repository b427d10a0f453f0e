/*
 * Builds D-Bus messages byte by byte: a Hello call and the signal that carries a launcher's
 * number. Both go through a writer whose constructor lays down the header, after which the caller
 * appends the body in the order that the signature names and calls finished() last. Lengths that
 * precede their content are written as 0 and filled in afterwards.
 */
import { packageName } from './package-description';

/** The two messages that a launcher's number takes, in the wire format of D-Bus. */
const OBJECT_PATH = `/com/canonical/unity/launcherentry/${packageName.replaceAll('.', '/')}`;
const HEADER_FIELDS = { path: 1, interface: 2, member: 3, destination: 6, signature: 8 } as const;
const HEADER_TYPES = { path: 'o', interface: 's', member: 's', destination: 's', signature: 'g' };
const LITTLE_ENDIAN = 'l'.charCodeAt(0);
const METHOD_CALL = 1;
const SIGNAL = 4;
const PROTOCOL_VERSION = 1;
/**
 * Two 4-byte groups, the serial and the length of the fields come first: 4 + 4 + 4 + 4.
 */
const FIELDS_OFFSET = 16;

type Fields = Partial<Readonly<Record<keyof typeof HEADER_FIELDS, string>>>;

/** The number beside the program's icon; 0 shows none. */
export function marshalMessage(
  serial: number,
  appUri: string,
  count: number,
  countVisible: boolean,
  objectPath = OBJECT_PATH,
): Buffer {
  const message = new MessageWriter(512, SIGNAL, serial, {
    path: objectPath,
    interface: 'com.canonical.Unity.LauncherEntry',
    member: 'Update',
    signature: 'sa{sv}',
  });
  message.text(appUri);
  // The padding up to the first entry does not count towards an array's length, so the start is
  // noted only after aligning.
  const length = message.lengthOfArray();
  message.align(8);
  const begin = message.offset;
  message.text('count');
  // Each value is a variant, so its own type stands before it: x for a 64-bit integer, b for a
  // boolean.
  message.signature('x');
  // BigInt throws for fractions and NaN, so the count must be a whole number by now.
  message.int64(count);
  message.align(8);
  message.text('count-visible');
  message.signature('b');
  // A boolean takes four bytes on the wire.
  message.uint32(countVisible ? 1 : 0);
  length.set(message.offset - begin);
  return message.finished();
}

/** Without it the bus takes no message. */
export function marshalHello(serial: number): Buffer {
  const message = new MessageWriter(256, METHOD_CALL, serial, {
    path: '/org/freedesktop/DBus',
    interface: 'org.freedesktop.DBus',
    member: 'Hello',
    destination: 'org.freedesktop.DBus',
  });
  return message.finished();
}

/**
 * Writes into a zero-filled buffer of fixed size. Every write moves offset on, and alignment
 * counts from the start of the message.
 */
class MessageWriter {
  offset = 0;
  private readonly bytes: Buffer;
  private readonly bodyLength: { set(length: number): void };
  private readonly bodyOffset: number;

  constructor(size: number, type: number, serial: number, fields: Fields) {
    this.bytes = Buffer.alloc(size);
    for (const byte of [LITTLE_ENDIAN, type, 0, PROTOCOL_VERSION]) this.byte(byte);
    this.bodyLength = this.lengthOfArray();
    this.uint32(serial);
    const fieldsLength = this.lengthOfArray();
    for (const [name, value] of Object.entries(fields) as [keyof Fields, string][]) {
      this.align(8);
      this.byte(HEADER_FIELDS[name]);
      this.signature(HEADER_TYPES[name]);
      if (HEADER_TYPES[name] === 'g') this.signature(value);
      else this.text(value);
    }
    // For Hello the last field ends at 125, so the length is 125 - 16 = 109; the padding to 128
    // that follows is left out.
    fieldsLength.set(this.offset - FIELDS_OFFSET);
    this.align(8);
    this.bodyOffset = this.offset;
  }

  align(size: number): void {
    // An offset that is already a multiple stays: 125 becomes 128, and 128 remains 128.
    this.offset = Math.ceil(this.offset / size) * size;
  }

  uint32(value: number): void {
    this.align(4);
    this.offset = this.bytes.writeUInt32LE(value, this.offset);
  }

  int64(value: number): void {
    this.align(8);
    this.offset = this.bytes.writeBigInt64LE(BigInt(value), this.offset);
  }

  text(value: string): void {
    // The length counts bytes, not characters, and leaves out the closing zero.
    this.uint32(Buffer.byteLength(value));
    this.terminated(value);
  }

  signature(value: string): void {
    // Signatures have a length of one byte and need no alignment, unlike text.
    this.byte(value.length);
    this.terminated(value);
  }

  /** A length that is known only when what follows has been written. */
  lengthOfArray(): { set(length: number): void } {
    this.uint32(0);
    const { offset } = this;
    // The place is remembered, since offset has moved on by the time the length is known.
    return { set: length => void this.bytes.writeUInt32LE(length, offset - 4) };
  }

  finished(): Buffer {
    this.bodyLength.set(this.offset - this.bodyOffset);
    return this.bytes.subarray(0, this.offset);
  }

  private byte(value: number): void {
    this.offset = this.bytes.writeUInt8(value, this.offset);
  }

  private terminated(value: string): void {
    const end = this.offset + Buffer.byteLength(value);
    // Writing text stops at the end of the buffer without a word.
    if (end >= this.bytes.length) throw new RangeError(`"${value}" makes the message too long`);
    this.bytes.write(value, this.offset);
    // The buffer is zero-filled, so skipping one byte leaves the closing zero.
    this.offset = end + 1;
  }
}
