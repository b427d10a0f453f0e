import { once } from 'node:events';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Splitter, type MimeNode, type SplitterChunk } from '@zone-eu/mailsplit';
import libmime from 'libmime';
import type { FileJSON } from '../model-json';
import { readBody, type MessageBody } from './body';
import { storedPieces } from './file-content';
import { HeaderFields } from './header-fields';
import {
  childPlace,
  isCalendar,
  NO_PARENT,
  partNumber,
  readStructure,
  sortParts,
  type FileOwner,
  type FilePart,
  type MessageStructure,
  type PartNode,
  type PlacedPart,
} from './structure';

export interface RawMessage {
  /** For `readHeaders`. */
  readonly header: Buffer;
  readonly structure: MessageStructure;
  readonly text: MessageBody;
}

/** Stores the content of a file, or returns at once to leave it out. */
export type SaveFile = (file: FileJSON, content: Readable) => Promise<void>;

/** Text beyond this is cut anyway, whatever its encoding. */
export const MOST_TEXT_BYTES = 16_000_000;
const LIMITS = { maxHeadSize: 4_000_000, maxChildNodes: 10_000, ignoreEmbedded: true };

/**
 * Reads a whole message as it comes in, however large or broken. Its files go through `saveFile` one
 * after the other and are never held in memory. Fails only when `source` or `saveFile` does.
 */
export async function readRawMessage(
  source: Buffer | Readable,
  owner: FileOwner,
  saveFile?: SaveFile,
): Promise<RawMessage> {
  const reader = new MessageReader(owner, saveFile);
  const splitter = new Splitter(LIMITS);
  const readAll = async (chunks: AsyncIterable<SplitterChunk>) => {
    for await (const chunk of chunks) await reader.take(chunk);
    await reader.endPart();
  };
  try {
    if (!Buffer.isBuffer(source)) await pipeline(source, splitter, readAll);
    // Joining streams takes longer than all the rest when a message is small and in memory.
    else await readAll(splitter.end(source));
  } catch (error) {
    // More parts or longer headers than any real message has: what came before them is shown.
    if ((error as NodeJS.ErrnoException).code !== 'EMAXLEN') {
      reader.breakOff(error as Error);
      throw error;
    }
    await reader.endPart();
  }
  return reader.finish();
}

/** A part whose facts are still being gathered. */
interface OpenPart extends PartNode {
  type: string;
  /** Absent until the first byte has come. */
  size?: number;
  readonly childNodes: OpenPart[];
  envelope?: PartNode['envelope'];
}

/** An attached message of which only the beginning has come. By its subject it gets a name. */
interface EnclosedMessage {
  readonly place: PlacedPart & { readonly node: OpenPart };
  readonly mimeNode: MimeNode;
  readonly pieces: Buffer[];
  length: number;
  /** The last bytes, with which the line between header and text may begin. */
  end: string;
}

/** Of an attached message, in bytes: a subject that stands behind more is left alone. */
const LONGEST_HEADER = 100_000;

class MessageReader {
  private readonly places = new Map<MimeNode, PlacedPart & { readonly node: OpenPart }>();
  private readonly texts = new Map<OpenPart, Buffer[]>();
  private readonly savedSizes = new Map<string, number>();
  private root: OpenPart | undefined;
  private header: Buffer = Buffer.alloc(0);
  private file: FileStream | undefined;
  private enclosed: EnclosedMessage | undefined;

  constructor(
    private readonly owner: FileOwner,
    private readonly saveFile: SaveFile | undefined,
  ) {}

  async take(chunk: SplitterChunk): Promise<void> {
    if (chunk.type === 'node') {
      await this.endPart();
      return this.beginPart(chunk);
    }
    const part = this.places.get(chunk.node)?.node;
    if (!part) return;
    part.size = (part.size ?? 0) + chunk.value.length;
    if (this.enclosed && chunk.type === 'body') return this.takeBeginning(chunk.value);
    // "data" is what stands between the parts, the lines that end a file among it.
    if (this.file && chunk.type === 'body') return this.file.write(chunk.value);
    if (part.size <= MOST_TEXT_BYTES) this.texts.get(part)?.push(chunk.value);
  }

  async endPart(): Promise<void> {
    await this.nameEnclosed();
    const { file } = this;
    this.file = undefined;
    const size = await file?.end();
    if (file && size !== undefined) this.savedSizes.set(file.part, size);
  }

  breakOff(error: Error): void {
    this.file?.breakOff(error);
  }

  finish(): RawMessage {
    const root = this.root ?? openPart(new HeaderFields(this.header), '');
    const texts = new Map<string, Buffer[]>();
    for (const { node } of this.places.values()) node.size ??= 0;
    for (const [part, pieces] of this.texts) {
      const hasNoParts = part.type.startsWith('multipart/') && part.childNodes.length === 0;
      // The line that parts them is missing: then all of it is text.
      if (hasNoParts) part.type = 'text/plain';
      texts.set(partNumber(part), pieces);
    }
    const structure = readStructure(root, this.owner);
    const files = structure.files.map(file => this.withSavedSize(file));
    const text = readBody(structure, part => Buffer.concat(texts.get(part) ?? []));
    return { header: this.header, structure: { ...structure, files }, text };
  }

  private beginPart(mimeNode: MimeNode): void {
    const header = mimeNode.getHeaders();
    const parent = mimeNode.parentNode ? this.places.get(mimeNode.parentNode) : undefined;
    const place = this.placeOf(new HeaderFields(header), parent);
    if (!this.root) {
      this.root = place.node;
      this.header = header;
    }
    this.places.set(mimeNode, place);
    const { files } = sortParts(place, this.owner);
    if (files.length === 0) this.texts.set(place.node, []);
    else if (place.node.type !== 'message/rfc822') this.openFile(files[0], mimeNode);
    else this.enclosed = { place, mimeNode, pieces: [], length: 0, end: '' };
  }

  private openFile(file: FilePart, mimeNode: MimeNode): void {
    if (this.saveFile) this.file = new FileStream(file, mimeNode, this.saveFile);
  }

  private async takeBeginning(bytes: Buffer): Promise<void> {
    const enclosed = this.enclosed!;
    enclosed.pieces.push(bytes);
    enclosed.length += bytes.length;
    const text = enclosed.end + bytes.toString('latin1');
    enclosed.end = text.slice(-3);
    if (enclosed.length > LONGEST_HEADER || /\n\r?\n/.test(text)) await this.nameEnclosed();
  }

  private async nameEnclosed(): Promise<void> {
    if (!this.enclosed) return;
    const { place, mimeNode, pieces } = this.enclosed;
    this.enclosed = undefined;
    const beginning = Buffer.concat(pieces);
    place.node.envelope = { subject: new HeaderFields(beginning).text('subject') };
    const [file] = sortParts(place, this.owner).files;
    if (file) this.openFile(file, mimeNode);
    await this.file?.write(beginning);
  }

  private placeOf(fields: HeaderFields, parent?: PlacedPart & { readonly node: OpenPart }) {
    if (!parent) return { node: openPart(fields, ''), parent: NO_PARENT, isMain: true };
    const siblings = parent.node.childNodes;
    const path = parent.node.part ? `${parent.node.part}.` : '';
    const node = openPart(fields, `${path}${siblings.length + 1}`, parent.node.type);
    siblings.push(node);
    return { ...childPlace(parent, node, siblings.length - 1), node };
  }

  private withSavedSize(file: FilePart): FilePart {
    const size = this.savedSizes.get(file.part);
    return size === undefined ? file : { ...file, json: { ...file.json, size } };
  }
}

function openPart(fields: HeaderFields, part: string, parentType = ''): OpenPart {
  const type = structured(fields.get('content-type'));
  const disposition = structured(fields.get('content-disposition'));
  return {
    part,
    type: isType(type.value) ? type.value.toLowerCase() : usualType(parentType),
    parameters: type.params,
    id: fields.get('content-id'),
    encoding: fields.get('content-transfer-encoding'),
    disposition: disposition.value.toLowerCase(),
    dispositionParameters: disposition.params,
    childNodes: [],
  };
}

function isType(value: string): boolean {
  return /^[^\s/]+\/[^\s/]+$/.test(value);
}

function usualType(parentType: string): string {
  return parentType === 'multipart/digest' ? 'message/rfc822' : 'text/plain';
}

function structured(value: string) {
  return libmime.parseHeaderValue(value, { stripComments: true });
}

/** One file on its way to where it is stored. */
class FileStream {
  readonly part: string;
  private readonly input: Transform;
  private readonly saved: Promise<void>;
  private isLeft = false;
  private size = 0;

  constructor(file: FilePart, mimeNode: MimeNode, saveFile: SaveFile) {
    this.part = file.part;
    this.input = mimeNode.getDecoder();
    const content = new Transform({
      transform: (bytes: Buffer, _encoding, done) => {
        this.size += bytes.length;
        done(null, bytes);
      },
    });
    // Joined so that a message that breaks off also breaks off its file.
    const pieces = isCalendar(file.json)
      ? Readable.from(storedPieces(file, this.input))
      : this.input;
    pipeline(pieces, content).catch(() => undefined);
    this.saved = saveFile(file.json, content).then(() => {
      this.isLeft = true;
    });
    this.saved.catch(() => undefined);
  }

  async write(bytes: Buffer): Promise<void> {
    if (this.isLeft || this.input.write(bytes)) return;
    await Promise.race([once(this.input, 'drain'), this.saved]);
  }

  /** The size of the file, if all of it was taken. */
  async end(): Promise<number | undefined> {
    const isLeftOut = this.isLeft;
    this.input.end();
    await this.saved;
    return isLeftOut ? undefined : this.size;
  }

  breakOff(error: Error): void {
    this.input.destroy(error);
  }
}
