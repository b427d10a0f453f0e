import { resolveSrv, resolveTxt } from 'node:dns/promises';
import type { Account } from '../account';
import { DavConnection, DavLostWay, DavRefusedLogin } from './dav-connection';
import { readMultistatus } from './multistatus';
import { isBelow, PasswordRule } from './password-rule';
import { xmlBody } from './dav-xml';

export type DavKind = 'calendars' | 'contacts';

/** Where an account's calendars or address books lie, and how to get in. */
export interface DavHome {
  readonly url: string;
  readonly username: string;
  /** Hosts that may see the password beside those of the mail server. */
  readonly namedHosts: readonly string[];
}

const SERVICES: Readonly<Record<DavKind, { service: string; wellKnown: string; homeSet: string }>> =
  {
    calendars: {
      service: '_caldavs._tcp',
      wellKnown: '/.well-known/caldav',
      homeSet: 'cal:calendar-home-set',
    },
    contacts: {
      service: '_carddavs._tcp',
      wellKnown: '/.well-known/carddav',
      homeSet: 'card:addressbook-home-set',
    },
  };

/** Many firewalls swallow what they don't serve. Nobody has said that there is a server. */
const PATIENCE_WITH_GUESSES = 15_000;

/** Every server that could be the right one has refused the login. */
export class AllRefused extends Error {}

/**
 * Finds the server by the ways of RFC 6764. Null: there is none, which is no error. Fails when one may
 * be there that does not answer just now.
 */
export async function findHome(kind: DavKind, account: Account): Promise<DavHome | null> {
  const { places, failure } = await placesToLook(kind, account);
  let trouble = failure;
  let isRefused = false;
  for (const { url, namedHosts, isNamed } of places) {
    const rule = new PasswordRule(account, namedHosts);
    if (!rule.allows(url)) continue;
    for (const username of new Set([account.imap.username, account.emailAddress])) {
      const login = { username, password: account.imap.password };
      const patience = isNamed ? undefined : PATIENCE_WITH_GUESSES;
      const connection = new DavConnection(login, rule, patience);
      try {
        const home = await homeBelow(connection, rule, url, SERVICES[kind].homeSet);
        if (home) return { url: home.href, username, namedHosts: rule.namedHosts };
        break;
      } catch (error) {
        if (error instanceof DavRefusedLogin) {
          isRefused = true;
          continue;
        }
        const isNone = error instanceof DavLostWay || (!isNamed && isNobodyThere(error));
        if (!isNone) trouble = error;
        break;
      } finally {
        connection.end();
      }
    }
  }
  if (trouble !== undefined) throw trouble;
  if (isRefused) throw new AllRefused('The calendar server does not take the mail password');
  return null;
}

interface Place {
  readonly url: URL;
  readonly namedHosts: readonly string[];
  /** Somebody says that the server is there: when it cannot be reached, it is away. */
  readonly isNamed: boolean;
}

interface PlacesToLook {
  readonly places: readonly Place[];
  /** Why there may be more of them. */
  readonly failure?: unknown;
}

async function placesToLook(kind: DavKind, account: Account): Promise<PlacesToLook> {
  if (account.davUrl) {
    return { places: [{ url: new URL(account.davUrl), namedHosts: [], isNamed: true }] };
  }
  const { service, wellKnown } = SERVICES[kind];
  const domain = domainOf(account);
  let failure: unknown;
  const named = await namedServers(service, domain, wellKnown).catch(error => {
    failure = error;
    return [];
  });
  const hosts = new Set([account.imap.host, domain].filter(host => host !== ''));
  const guessed = [...hosts].map(host => ({
    url: new URL(`https://${host}${wellKnown}`),
    namedHosts: [],
    isNamed: false,
  }));
  return { places: [...named, ...guessed], failure };
}

/** Where the person's calendars are said to be. Apple keeps them under another name than its mail. */
function domainOf({ emailAddress, imap }: Account): string {
  if (isBelow(imap.host.toLowerCase(), 'mail.me.com')) return 'icloud.com';
  return emailAddress.split('@').at(-1)!.toLowerCase();
}

async function namedServers(service: string, domain: string, wellKnown: string): Promise<Place[]> {
  const name = `${service}.${domain}`;
  const servers = await resolveSrv(name).catch(noneIfUnknown);
  const texts = await resolveTxt(name).catch(noneIfUnknown);
  const path = texts
    .flat()
    .find(text => text.startsWith('path='))
    ?.slice('path='.length);
  const paths = path ? [path] : [wellKnown, '/'];
  return servers
    .filter(server => server.name !== '' && server.name !== '.')
    .sort((one, other) => one.priority - other.priority || other.weight - one.weight)
    .flatMap(({ name: host, port }) =>
      paths.map(path => ({
        url: new URL(path, `https://${host}:${port}`),
        // The name service can be lied to; only the domain's own servers are taken at its word.
        namedHosts: isBelow(host.toLowerCase(), domain) ? [host] : [],
        isNamed: true,
      })),
    );
}

/** A name service that gives no answer has not said that there is nothing. */
function noneIfUnknown(error: { readonly code?: string }): [] {
  if (error.code === 'ENOTFOUND' || error.code === 'ENODATA') return [];
  throw error;
}

/** From any address of the server to the person's own collection of collections. */
async function homeBelow(
  connection: DavConnection,
  rule: PasswordRule,
  start: URL,
  homeSet: string,
): Promise<URL | null> {
  const ask = async (url: URL, property: string) => {
    const answer = await connection.ask(url, {
      method: 'PROPFIND',
      depth: '0',
      body: xmlBody('d:propfind', `<d:prop><${property}/></d:prop>`),
    });
    if (answer.status !== 207) return null;
    const { responses } = await readMultistatus(answer);
    const value = responses[0]?.properties.get(property);
    const href = value?.children.find(({ name }) => name === 'd:href')?.text.trim();
    const found = href ? new URL(href, answer.url) : null;
    return found && rule.follows(answer.url, found) ? found : null;
  };
  const principal = await ask(start, 'd:current-user-principal');
  return ask(principal ?? start, homeSet);
}

/** No such host, or nothing that listens there: as good as no server. */
function isNobodyThere(error: unknown): boolean {
  const { code } = error as { code?: unknown };
  return ['ENOTFOUND', 'ECONNREFUSED', 'EHOSTUNREACH'].includes(String(code));
}
