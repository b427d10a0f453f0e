/**
 * The lines of iCalendar and vCard texts. Values and parameters stay as they are written, so that what
 * other programs keep in them survives every change made here.
 */

export interface ContentLine {
  /** In capitals. */
  readonly name: string;
  /** The name as written, where that differs: some programs look for "X-ABLabel". */
  readonly spelling?: string;
  /** What ties lines of a card together, such as "item1"; mostly empty. */
  readonly group: string;
  /** As written, each after its semicolon. */
  readonly parameters: string;
  /** As written, with its escapes. */
  readonly value: string;
}

export interface ContentComponent {
  /** Such as "VCALENDAR", "VEVENT" or "VCARD". */
  readonly name: string;
  readonly lines: readonly ContentLine[];
  readonly components: readonly ContentComponent[];
}

const MOST_OCTETS = 75;
/** A group, a name, parameters whose quoted values may hold any sign, and the value. */
const LINE = /^(?:([\w-]+)\.)?([\w-]+)((?:;[^":]*(?:"[^"]*"[^":]*)*)?):(.*)$/s;

/** Every component of the text; lines that are none are left out. Fails when a component does not end. */
export function readComponents(text: string): ContentComponent[] {
  const root = { name: '', lines: [] as ContentLine[], components: [] as ContentComponent[] };
  const open = [root];
  for (const written of unfolded(text).split(/\r?\n/)) {
    const line = readLine(written);
    if (!line) continue;
    const innermost = open.at(-1)!;
    if (line.name === 'BEGIN') {
      const component = { name: line.value.trim().toUpperCase(), lines: [], components: [] };
      innermost.components.push(component);
      open.push(component);
    } else if (line.name === 'END') {
      const name = line.value.trim().toUpperCase();
      if (innermost.name !== name) throw new Error(`readComponents - ${name} ends too early`);
      open.pop();
    } else {
      innermost.lines.push(line);
    }
  }
  if (open.length > 1) throw new Error(`readComponents - ${open.at(-1)!.name} does not end`);
  return root.components;
}

export function writeComponent(component: ContentComponent): string {
  return [
    `BEGIN:${component.name}\r\n`,
    ...component.lines.map(writeLine),
    ...component.components.map(writeComponent),
    `END:${component.name}\r\n`,
  ].join('');
}

/**
 * Long lines go on in the next one. Some programs call a zone "tzone://Microsoft/Utc" without the quotes that its colon
 * needs, so that the value would seem to begin there.
 */
export const unfolded = (text: string) =>
  text.replace(/\r?\n[ \t]/g, '').replace(/(?<!\\);TZID=([a-z]+:\/\/[^":;\r\n]*)/gi, ';TZID="$1"');

function readLine(written: string): ContentLine | null {
  const [, group = '', spelling = '', parameters = '', value = ''] = LINE.exec(written) ?? [];
  if (!spelling) return null;
  const name = spelling.toUpperCase();
  return { name, ...(name !== spelling && { spelling }), group, parameters, value };
}

/** Longer lines are folded, never within a character. */
function writeLine({ group, name, spelling, parameters, value }: ContentLine): string {
  const line = `${group && `${group}.`}${spelling ?? name}${parameters}:${value}`;
  if (line.length * 3 <= MOST_OCTETS) return `${line}\r\n`;
  // Pictures and files are lines of many megabytes: letter by letter these would take seconds.
  if (/^[ -~]*$/.test(line)) {
    const [first, rest] = [line.slice(0, MOST_OCTETS), line.slice(MOST_OCTETS)];
    return `${first}${rest.replace(/.{1,74}/g, '\r\n $&')}\r\n`;
  }
  let written = '';
  let octets = 0;
  for (const character of line) {
    const size = octetsOf(character);
    if (octets + size > MOST_OCTETS) {
      written += '\r\n ';
      octets = 1;
    }
    written += character;
    octets += size;
  }
  return `${written}\r\n`;
}

function octetsOf(character: string): number {
  const code = character.codePointAt(0)!;
  if (code < 0x80) return 1;
  if (code < 0x800) return 2;
  return code < 0x10000 ? 3 : 4;
}

/** A parameter's values without their quotes; empty when the line does not have it. */
export function parameterValues(line: ContentLine, name: string): string[] {
  return parametersOf(line).find(parameter => parameter.name === name)?.values ?? [];
}

/** The line with this parameter set anew, or without it. */
export function withParameter(line: ContentLine, name: string, value: string | null): ContentLine {
  const others = writtenParameters(line).filter(written => nameOfParameter(written) !== name);
  const quoted = value !== null && /[,:;]/.test(value) ? `"${value}"` : value;
  const all = quoted === null ? others : [...others, `${name}=${quoted}`];
  return { ...line, parameters: all.map(written => `;${written}`).join('') };
}

interface Parameter {
  /** In capitals. */
  readonly name: string;
  readonly values: string[];
}

export function parametersOf(line: ContentLine): Parameter[] {
  return writtenParameters(line).map(written => {
    const at = written.indexOf('=');
    // Cards of version 2 and 3 write a bare type, as in "TEL;HOME:".
    if (at < 0) return { name: 'TYPE', values: [written] };
    const values = written.slice(at + 1).match(/"[^"]*"|[^,]+/g) ?? [];
    return { name: nameOfParameter(written), values: values.map(each => each.replace(/"/g, '')) };
  });
}

const writtenParameters = ({ parameters }: ContentLine) =>
  parameters.match(/(?:[^;"]|"[^"]*")+/g) ?? [];

function nameOfParameter(written: string): string {
  const at = written.indexOf('=');
  return at < 0 ? 'TYPE' : written.slice(0, at).trim().toUpperCase();
}

/** A text as the value of a line, or as one of its parts between semicolons. */
export const escapedText = (text: string) =>
  text.replace(/[\\,;]/g, sign => `\\${sign}`).replace(/\r?\n/g, '\\n');

export const plainText = (value: string) =>
  value.replace(/\\(.)/gs, (_, sign: string) => (sign === 'n' || sign === 'N' ? '\n' : sign));
