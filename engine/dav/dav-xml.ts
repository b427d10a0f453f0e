import { Parser } from 'htmlparser2';

/** The prefixes that our requests use, and answers are read by, whichever theirs are. */
const NAMESPACES: Readonly<Record<string, string>> = {
  d: 'DAV:',
  cal: 'urn:ietf:params:xml:ns:caldav',
  card: 'urn:ietf:params:xml:ns:carddav',
  cs: 'http://calendarserver.org/ns/',
  apple: 'http://apple.com/ns/ical/',
};
const prefixOf = new Map(Object.entries(NAMESPACES).map(([prefix, space]) => [space, prefix]));

export interface XmlElement {
  /** With our prefix, such as "d:href"; elements of other namespaces have none. */
  readonly name: string;
  readonly attributes: Readonly<Record<string, string>>;
  readonly children: readonly XmlElement[];
  readonly text: string;
}

/** Of a listing with thousands of events; then others have their turn. */
const LETTERS_AT_ONCE = 50_000;

/** No server's answer has more than a dozen levels. */
const MOST_LEVELS = 100;

/** Null when the text has no element at all. */
export async function readXml(text: string): Promise<XmlElement | null> {
  const reader = new XmlReader();
  const parser = new Parser(reader, { xmlMode: true, decodeEntities: true });
  for (let start = 0; start < text.length; start += LETTERS_AT_ONCE) {
    if (start > 0) await new Promise(resolve => setImmediate(resolve));
    parser.write(text.slice(start, start + LETTERS_AT_ONCE));
  }
  parser.end();
  return reader.document.children[0] ?? null;
}

interface OpenElement extends XmlElement {
  readonly children: XmlElement[];
  text: string;
  /** What the prefixes in it stand for. */
  readonly spaces: Readonly<Record<string, string>>;
}

class XmlReader {
  readonly document: OpenElement = {
    name: '',
    attributes: {},
    children: [],
    text: '',
    spaces: {},
  };
  private readonly open = [this.document];

  onopentag(written: string, attributes: Readonly<Record<string, string>>): void {
    if (this.open.length > MOST_LEVELS)
      throw new Error('XmlReader - the answer has too many levels');
    const parent = this.open.at(-1)!;
    const spaces = spacesWithin(parent.spaces, attributes);
    const [local = '', space = ''] = written.split(':').reverse();
    const prefix = prefixOf.get(spaces[space] ?? '');
    const name = prefix ? `${prefix}:${local}` : local;
    const element = { name, attributes, children: [], text: '', spaces };
    parent.children.push(element);
    this.open.push(element);
  }

  ontext(text: string): void {
    this.open.at(-1)!.text += text;
  }

  onclosetag(): void {
    this.open.pop();
  }
}

function spacesWithin(
  outer: OpenElement['spaces'],
  attributes: Readonly<Record<string, string>>,
): OpenElement['spaces'] {
  const declared = Object.entries(attributes).filter(([name]) => /^xmlns(:|$)/.test(name));
  if (declared.length === 0) return outer;
  const own = declared.map(([name, space]) => [name.slice('xmlns:'.length), space]);
  // A copy for each element could be thousands of names each time.
  return Object.assign(Object.create(outer) as OpenElement['spaces'], Object.fromEntries(own));
}

/** The first element that one reaches by these names. */
export function descend(from: XmlElement | undefined, ...names: string[]): XmlElement | undefined {
  let element = from;
  for (const name of names) element = element?.children.find(child => child.name === name);
  return element;
}

export const childrenNamed = (element: XmlElement, name: string) =>
  element.children.filter(child => child.name === name);

/** The body of a request; `content` uses our prefixes. */
export function xmlBody(root: string, content: string): string {
  const spaces = Object.entries(NAMESPACES).map(([prefix, space]) => ` xmlns:${prefix}="${space}"`);
  return `<?xml version="1.0" encoding="utf-8"?>\n<${root}${spaces.join('')}>${content}</${root}>`;
}

export function escapeXml(text: string): string {
  const escapes: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
  return text.replace(/[&<>"]/g, sign => escapes[sign]!);
}
