import type { ServerTrust } from './connection/server-trust';

/** The mail account this engine serves, as the client hands it over in the first line. */
export interface Account {
  readonly id: string;
  readonly emailAddress: string;
  readonly name: string;
  readonly provider: string;
  /** The user's addresses in lower case: the account's own first, then those of its aliases. */
  readonly ownAddresses: readonly string[];
  /**
   * Those from which nothing is news. Of several people who share the mailbox, each has aliases of their own: what comes
   * from there is news for the others.
   */
  readonly silentAddresses: readonly string[];
  readonly imap: ServerLogin;
  readonly smtp: ServerLogin;
  /** Where folders of our own are made; "" for the usual place. */
  readonly containerFolder: string;
  /** Where its calendars and contacts lie, when somebody has written it down; mostly they are found. */
  readonly davUrl: string;
  /** Its password opens nothing but mail: no calendar server is to be asked with it. */
  readonly isMailOnly: boolean;
  /** Its mail server has refused this very password when it was tried last. */
  readonly wasRefused: boolean;
}

export interface ServerLogin extends ServerTrust {
  readonly host: string;
  readonly port: number;
  readonly username: string;
  readonly password: string;
  readonly security: 'tls' | 'starttls' | 'none';
}

const PORTS = {
  imap: { tls: 993, starttls: 143, none: 143 },
  smtp: { tls: 465, starttls: 587, none: 25 },
} as const;

/** Something the client should have sent is missing from the account line. */
export class IncompleteAccount extends Error {}

export function readAccountLine(line: string): Account {
  const json = objectOf(parse(line), 'the account line');
  const settings = objectOf(json['settings'], 'settings');
  const emailAddress = textOf(json['emailAddress'], 'emailAddress');
  const aliases = Array.isArray(json['aliases']) ? json['aliases'].map(String) : [];
  const ownAddresses = [
    ...new Set([emailAddress, ...aliases.map(addressOfAlias)].map(text => text.toLowerCase())),
  ].filter(address => address !== '');
  return {
    id: textOf(json['id'], 'id'),
    emailAddress,
    name: optionalText(json['name']),
    provider: optionalText(json['provider']) || 'imap',
    ownAddresses,
    silentAddresses: json['isShared'] === true ? ownAddresses.slice(0, 1) : ownAddresses,
    imap: loginOf(settings, 'imap'),
    smtp: loginOf(settings, 'smtp'),
    containerFolder: optionalText(settings['container_folder']),
    davUrl: addressOf(settings['dav_url']),
    isMailOnly: settings['mail_only'] === true,
    wasRefused: json['wasRefused'] === true,
  };
}

function addressOf(value: unknown): string {
  const address = optionalText(value).trim();
  return URL.canParse(address) ? address : '';
}

/** Aliases are written as a name and an address in angle brackets, or as a bare address. */
function addressOfAlias(alias: string): string {
  return (/<([^<>]*)>\s*$/.exec(alias)?.[1] ?? alias).trim();
}

/** As Google shows an app password. */
const IN_GROUPS = /^[a-z]{4}(\s[a-z]{4}){3}$/i;

function loginOf(settings: Record<string, unknown>, service: 'imap' | 'smtp'): ServerLogin {
  const security = securityOf(settings[`${service}_security`]);
  const host = optionalText(settings[`${service}_host`]).trim();
  const password = optionalText(settings[`${service}_password`]);
  const isInGroups = /\.(gmail|googlemail)\.com$/i.test(host) && IN_GROUPS.test(password);
  return {
    // A missing host is reported when it is needed: the error then names the right server.
    host,
    port: Number(settings[`${service}_port`]) || PORTS[service][security],
    username: optionalText(settings[`${service}_username`]),
    // Whoever copies it takes the blanks along, and Gmail may refuse it for them.
    password: isInGroups ? password.replace(/\s/g, '') : password,
    security,
    allowsUnprovenCertificate: settings[`${service}_allow_insecure_ssl`] === true,
    trustedCertificate: optionalText(settings[`${service}_certificate`]),
  };
}

function securityOf(value: unknown): ServerLogin['security'] {
  if (value === 'none') return 'none';
  if (value === 'STARTTLS') return 'starttls';
  return 'tls';
}

function parse(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    // The parser's own message would quote the line, and with it the password.
    throw new IncompleteAccount('The account line is not JSON');
  }
}

function objectOf(value: unknown, name: string): Record<string, unknown> {
  if (typeof value === 'object' && value !== null) return value as Record<string, unknown>;
  throw new IncompleteAccount(`The account has no ${name}`);
}

function textOf(value: unknown, name: string): string {
  if (typeof value === 'string' && value !== '') return value;
  throw new IncompleteAccount(`The account has no ${name}`);
}

function optionalText(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
