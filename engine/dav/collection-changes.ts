import type { DavConnection } from './dav-connection';
import type { DavText } from './dav-objects';
import { escapeXml, xmlBody } from './dav-xml';
import type { DavKind } from './find-homes';
import { readMultistatus } from './multistatus';

/** What has changed in a collection since it was read last. */
export interface CollectionChanges {
  /** Etags by address. */
  readonly present: ReadonlyMap<string, string>;
  readonly gone: readonly string[];
  /** `present` is all that there is: what it lacks is gone. */
  readonly isComplete: boolean;
  readonly syncToken: string;
}

const ETAG_ONLY = '<d:prop><d:getetag/></d:prop>';
/** A server that always says there is more must not keep us for ever. */
const MOST_PARTS = 1000;

/** Null when the server does not know the token any more, or no such question at all. */
export async function changesSince(
  connection: DavConnection,
  collection: URL,
  token: string,
): Promise<CollectionChanges | null> {
  const present = new Map<string, string>();
  const gone = new Set<string>();
  let syncToken = token;
  for (let part = 0; part < MOST_PARTS; part += 1) {
    const answer = await connection.ask(collection, {
      method: 'REPORT',
      body: xmlBody(
        'd:sync-collection',
        `<d:sync-token>${escapeXml(syncToken)}</d:sync-token><d:sync-level>1</d:sync-level>${ETAG_ONLY}`,
      ),
    });
    if (answer.status !== 207) return null;
    const { responses, syncToken: next } = await readMultistatus(answer);
    let isMore = false;
    for (const { url, status, properties } of responses) {
      if (isSame(url, collection)) {
        isMore = status === 507;
      } else if (status === 404) {
        gone.add(url.href);
        present.delete(url.href);
      } else {
        gone.delete(url.href);
        present.set(url.href, properties.get('d:getetag')?.text.trim() ?? '');
      }
    }
    if (!next) return null;
    const isStuck = next === syncToken;
    syncToken = next;
    if (!isMore || isStuck) break;
  }
  return { present, gone: [...gone], isComplete: token === '', syncToken };
}

export async function listAll(
  connection: DavConnection,
  collection: URL,
): Promise<CollectionChanges> {
  const answer = await connection.ask(collection, {
    method: 'PROPFIND',
    depth: '1',
    body: xmlBody('d:propfind', '<d:prop><d:getetag/><d:resourcetype/></d:prop>'),
  });
  const present = new Map<string, string>();
  const { responses } = await readMultistatus(answer);
  for (const { url, properties } of responses) {
    const isFolder = (properties.get('d:resourcetype')?.children.length ?? 0) > 0;
    if (isFolder || isSame(url, collection)) continue;
    present.set(url.href, properties.get('d:getetag')?.text.trim() ?? '');
  }
  return { present, gone: [], isComplete: true, syncToken: '' };
}

/** The addresses of events that take place between two moments, to begin with what is looked at. */
export async function addressesBetween(
  connection: DavConnection,
  collection: URL,
  start: Date,
  end: Date,
): Promise<string[]> {
  const time = (date: Date) => date.toISOString().replace(/[-:]|\.\d+/g, '');
  const range = `<cal:time-range start="${time(start)}" end="${time(end)}"/>`;
  const answer = await connection.ask(collection, {
    method: 'REPORT',
    depth: '1',
    body: xmlBody(
      'cal:calendar-query',
      `${ETAG_ONLY}<cal:filter><cal:comp-filter name="VCALENDAR"><cal:comp-filter name="VEVENT">` +
        `${range}</cal:comp-filter></cal:comp-filter></cal:filter>`,
    ),
  });
  // Only a matter of order: everything is read afterwards.
  if (answer.status !== 207) return [];
  const { responses } = await readMultistatus(answer);
  return responses.map(({ url }) => url.href);
}

/** The texts at these addresses; those that are gone are left out. */
export async function fetchTexts(
  connection: DavConnection,
  kind: DavKind,
  collection: URL,
  addresses: readonly string[],
): Promise<DavText[]> {
  const [report, data] =
    kind === 'contacts'
      ? ['card:addressbook-multiget', 'card:address-data']
      : ['cal:calendar-multiget', 'cal:calendar-data'];
  const hrefs = addresses.map(
    address => `<d:href>${escapeXml(new URL(address).pathname)}</d:href>`,
  );
  const answer = await connection.ask(collection, {
    method: 'REPORT',
    depth: '1',
    body: xmlBody(report!, `<d:prop><d:getetag/><${data}/></d:prop>${hrefs.join('')}`),
  });
  const { responses } = await readMultistatus(answer);
  return responses.flatMap(({ url, properties }) => {
    const text = properties.get(data!)?.text;
    const etag = properties.get('d:getetag')?.text.trim() ?? '';
    return text ? [{ url: url.href, etag, text }] : [];
  });
}

const isSame = (one: URL, other: URL) =>
  one.pathname.replace(/\/$/, '') === other.pathname.replace(/\/$/, '');
