/** What a shortcut of Windows starts, and how it looks. */
export interface Shortcut {
  readonly target: string;
  readonly args: string;
  readonly description: string;
  readonly icon?: string;
  /** By these two Windows knows whose notifications it shows, and whom to tell of a click. */
  readonly appUserModelId: string;
  readonly toastActivatorClsid: string;
}

const SHORTCUT_CLASS = '{00021401-0000-0000-C000-000000000046}';
const HEADER_SIZE = 0x4c;
const SHOW_NORMALLY = 1;

/** The header tells what the file holds: a place, a description, arguments, a path; all texts are wide. */
const USUAL_PARTS = 0x02 | 0x04 | 0x20 | 0x200 | 0x80;
const ICON_PART = 0x40;

const PATH_BLOCK = 0xa0000001;
const LONGEST_PATH = 260;

const PROPERTY_BLOCK = 0xa0000009;
const PROPERTY_VERSION = 0x53505331;
const APPLICATION_PROPERTIES = '{9F4C2855-9F79-4B39-A8D0-E1D42DE1D5F3}';
const APPLICATION_ID = 5;
const TOAST_ACTIVATOR = 26;
const TEXT_TYPE = 0x1f;
const CLASS_TYPE = 0x48;

const FIXED_DRIVE = 3;

/** The content of the file, which ends in ".lnk". */
export function shortcutFile(shortcut: Shortcut): Buffer {
  const { target, args, description, icon } = shortcut;
  return Buffer.concat([
    header(icon === undefined ? USUAL_PARTS : USUAL_PARTS | ICON_PART),
    placeOf(target),
    ...[description, args, ...(icon === undefined ? [] : [icon])].map(countedText),
    pathBlock(target),
    propertyBlock(shortcut),
    uint32(0),
  ]);
}

function header(parts: number): Buffer {
  const bytes = Buffer.alloc(HEADER_SIZE);
  uint32(HEADER_SIZE).copy(bytes);
  classId(SHORTCUT_CLASS).copy(bytes, 4);
  uint32(parts).copy(bytes, 20);
  uint32(SHOW_NORMALLY).copy(bytes, 60);
  return bytes;
}

/** The path twice, since the older text of one byte a letter cannot name every folder. */
function placeOf(path: string): Buffer {
  const headerSize = 36;
  const unnamedVolume = Buffer.concat([uint32(17, FIXED_DRIVE, 0, 16), Buffer.alloc(1)]);
  const oldPath = Buffer.from(`${path}\0`, 'latin1');
  const pathStart = headerSize + unnamedVolume.length;
  // Nothing follows the path: its end stands for the empty rest.
  const pathEnd = pathStart + oldPath.length - 1;
  const newPathStart = pathEnd + 1;
  const newPath = wideText(path);
  const newPathEnd = newPathStart + newPath.length - 2;
  const size = newPathStart + newPath.length;
  const places = [headerSize, pathStart, 0, pathEnd, newPathStart, newPathEnd];
  return Buffer.concat([uint32(size, headerSize, 1, ...places), unnamedVolume, oldPath, newPath]);
}

function pathBlock(path: string): Buffer {
  const texts = Buffer.alloc(3 * LONGEST_PATH);
  texts.write(path, 0, LONGEST_PATH - 1, 'latin1');
  texts.write(path, LONGEST_PATH, 2 * (LONGEST_PATH - 1), 'utf16le');
  return sized(uint32(PATH_BLOCK), texts);
}

function propertyBlock({ appUserModelId, toastActivatorClsid }: Shortcut): Buffer {
  const id = wideText(appUserModelId);
  const padding = Buffer.alloc(id.length % 4);
  const properties = sized(
    uint32(PROPERTY_VERSION),
    classId(APPLICATION_PROPERTIES),
    property(APPLICATION_ID, TEXT_TYPE, uint32(id.length / 2), id, padding),
    property(TOAST_ACTIVATOR, CLASS_TYPE, classId(toastActivatorClsid)),
    uint32(0),
  );
  return sized(uint32(PROPERTY_BLOCK), properties, uint32(0));
}

function property(number: number, type: number, ...value: readonly Buffer[]): Buffer {
  return sized(uint32(number), Buffer.alloc(1), uint32(type), ...value);
}

/** Begins with the size of the whole, itself included. */
function sized(...parts: readonly Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  return Buffer.concat([uint32(content.length + 4), content]);
}

function countedText(text: string): Buffer {
  const length = Buffer.alloc(2);
  length.writeUInt16LE(text.length);
  return Buffer.concat([length, Buffer.from(text, 'utf16le')]);
}

const wideText = (text: string) => Buffer.from(`${text}\0`, 'utf16le');

function uint32(...numbers: readonly number[]): Buffer {
  const bytes = Buffer.alloc(4 * numbers.length);
  for (const [index, number] of numbers.entries()) bytes.writeUInt32LE(number, 4 * index);
  return bytes;
}

/** Its first three groups are numbers, which begin with their lowest byte. */
function classId(text: string): Buffer {
  const bytes = Buffer.from(text.replace(/[{}-]/g, ''), 'hex');
  bytes.subarray(0, 4).reverse();
  bytes.subarray(4, 6).reverse();
  bytes.subarray(6, 8).reverse();
  return bytes;
}
