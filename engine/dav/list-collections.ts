import { DavFailure } from './dav-connection';
import type { DavServer } from './dav-servers';
import { childrenNamed, descend, xmlBody } from './dav-xml';
import type { DavKind } from './find-homes';
import { type DavResponse, readMultistatus } from './multistatus';

/** A calendar, list of tasks or address book, as the server tells of it. */
export interface ListedCollection {
  readonly url: URL;
  readonly path: string;
  readonly name: string;
  readonly description: string | null;
  readonly color: string | null;
  readonly order: number;
  readonly isReadOnly: boolean;
  /** A colleague shares it with the person. */
  readonly isOthers: boolean;
  readonly holds: readonly string[];
  readonly syncToken: string;
  readonly changeTag: string;
}

const PROPERTIES = [
  ...'d:resourcetype d:displayname d:current-user-privilege-set d:sync-token'.split(' '),
  ...'d:owner d:current-user-principal'.split(' '),
  ...'cs:getctag apple:calendar-color apple:calendar-order'.split(' '),
  ...'cal:supported-calendar-component-set cal:calendar-description'.split(' '),
];
/** Some kilobytes each, for more calendars than anybody has. */
const LONGEST_LISTING = 5_000_000;
const MOST_COLLECTIONS = 2000;
const WRITING = ['d:all', 'd:write', 'd:write-content', 'd:bind'];

/** One request for all of them. Scheduling boxes and subscriptions are none of ours. */
export async function listCollections(
  kind: DavKind,
  { connection, home }: DavServer,
): Promise<ListedCollection[]> {
  const answer = await connection.ask(home, {
    method: 'PROPFIND',
    depth: '1',
    body: xmlBody(
      'd:propfind',
      `<d:prop>${PROPERTIES.map(name => `<${name}/>`).join('')}</d:prop>`,
    ),
  });
  if (answer.text.length > LONGEST_LISTING) throw new DavFailure('Listing calendars', answer);
  const type = kind === 'calendars' ? 'cal:calendar' : 'card:addressbook';
  const { responses } = await readMultistatus(answer);
  const collections = responses
    .filter(({ properties }) => {
      const types = properties.get('d:resourcetype');
      return descend(types, type) && !descend(types, 'cs:subscribed');
    })
    .slice(0, MOST_COLLECTIONS)
    .map(response => readCollection(kind, response));
  if (collections.some(({ isOthers }) => !isOthers)) return collections;
  // The account may be there for these alone, and what is new has to go somewhere.
  return collections.map(collection => ({ ...collection, isOthers: false }));
}

function readCollection(kind: DavKind, response: DavResponse): ListedCollection {
  const { url, properties } = response;
  const text = (name: string) => properties.get(name)?.text.trim() ?? '';
  const path = decoded(url.pathname);
  return {
    url,
    path,
    name: text('d:displayname') || (path.split('/').filter(Boolean).at(-1) ?? path),
    description: text('cal:calendar-description') || null,
    // It ends up in style text. The last two digits of some say how transparent it is.
    color: /^#[0-9a-f]{6}/i.exec(text('apple:calendar-color'))?.[0] ?? null,
    order: Number.parseInt(text('apple:calendar-order'), 10) || 0,
    isReadOnly: isReadOnly(properties),
    isOthers: isOthers(response),
    holds: kind === 'contacts' ? ['VCARD'] : componentsOf(properties),
    syncToken: text('d:sync-token'),
    changeTag: text('cs:getctag'),
  };
}

function componentsOf(properties: DavResponse['properties']): string[] {
  const set = properties.get('cal:supported-calendar-component-set');
  const names = set
    ? childrenNamed(set, 'cal:comp').map(({ attributes }) => (attributes.name ?? '').toUpperCase())
    : [];
  return names.length > 0 ? names : ['VEVENT', 'VTODO'];
}

/** Servers that say nothing of rights are asked by trying. Nobody writes into the directory of an office's staff. */
function isReadOnly(properties: DavResponse['properties']): boolean {
  if (descend(properties.get('d:resourcetype'), 'card:directory')) return true;
  const privileges = properties.get('d:current-user-privilege-set');
  if (!privileges) return false;
  const granted = childrenNamed(privileges, 'd:privilege').flatMap(({ children }) => children);
  return !granted.some(({ name }) => WRITING.includes(name));
}

/** Many servers name no owner, or the reader of all that they list. Some of these mark what is shared. */
function isOthers({ url, properties }: DavResponse): boolean {
  const [owner, reader] = ['d:owner', 'd:current-user-principal'].map(name => {
    const href = descend(properties.get(name), 'd:href')?.text.trim();
    return href && decoded(new URL(href, url).pathname).replace(/\/$/, '').toLowerCase();
  });
  const isNamed = !!owner && !!reader && owner !== reader;
  return isNamed || !!descend(properties.get('d:resourcetype'), 'cs:shared');
}

function decoded(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
