import { parseDocument } from 'htmlparser2';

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

/** Null when the text has no element at all. */
export function readXml(text: string): XmlElement | null {
  const { children } = parseDocument(text, { xmlMode: true, decodeEntities: true });
  return readElements(children as unknown as XmlNode[], {})[0] ?? null;
}

/** What of the parser's nodes is needed here. */
interface XmlNode {
  readonly type: string;
  readonly data?: string;
  readonly name?: string;
  readonly attribs?: Record<string, string>;
  readonly children?: readonly XmlNode[];
}

function readElements(
  nodes: readonly XmlNode[],
  outerSpaces: Readonly<Record<string, string>>,
): XmlElement[] {
  return nodes.flatMap(({ type, name = '', attribs = {}, children = [] }) => {
    if (type !== 'tag') return [];
    const spaces = { ...outerSpaces };
    for (const [attribute, value] of Object.entries(attribs)) {
      if (attribute === 'xmlns') spaces[''] = value;
      else if (attribute.startsWith('xmlns:')) spaces[attribute.slice('xmlns:'.length)] = value;
    }
    const [local = '', written = ''] = name.split(':').reverse();
    const prefix = prefixOf.get(spaces[written] ?? '');
    return [
      {
        name: prefix ? `${prefix}:${local}` : local,
        attributes: attribs,
        children: readElements(children, spaces),
        text: children.map(textOf).join(''),
      },
    ];
  });
}

function textOf({ type, data = '', children = [] }: XmlNode): string {
  if (type === 'text') return data;
  return type === 'cdata' ? children.map(textOf).join('') : '';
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
