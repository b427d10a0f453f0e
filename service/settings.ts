import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { placesOf, type ServicePlaces } from '../app/src/config/service-places';
import { NotAccepted } from './not-accepted';

/** What whoever starts the service decides. */
export interface ServiceSettings {
  readonly dataFolder: string;
  /** The origin at which people reach the service. Everything else that they reach follows from it. */
  readonly site: string;
  /** Where this machine listens. */
  readonly listen: { readonly host: string; readonly port: number };
  /** At which of this machine's addresses desktops get mail; where it is not said, at whichever they need. */
  readonly mailHost?: string | undefined;
  /** Where its other parts are reached. */
  readonly places: ServicePlaces;
  /** A LanguageTool server. */
  readonly grammarServer?: string | undefined;
  /** Nobody reads mail with a password alone. */
  readonly needsSecondFactor: boolean;
  /** For tests, whose push service is on this machine. */
  readonly allowsLocalPush: boolean;
  /** Files by which computers recognise the mail server; without them it has one of its own making. */
  readonly certificate?: { readonly cert: string; readonly key: string } | undefined;
}

export interface SettingsGiven {
  readonly grammar?: string | undefined;
  readonly data?: string | undefined;
  readonly port?: string | undefined;
  readonly address?: string | undefined;
  readonly listen?: string | undefined;
  readonly 'mail-listen'?: string | undefined;
  readonly certificate?: string | undefined;
  readonly key?: string | undefined;
  readonly 'second-factor'?: boolean | undefined;
}

const USUAL_PORT = 5101;

/** Fails with a sentence for whoever typed the command. */
export function readSettings({
  data,
  port,
  address,
  listen,
  'mail-listen': mailHost,
  certificate: cert,
  key,
  grammar,
  'second-factor': needsSecondFactor = false,
}: SettingsGiven): ServiceSettings {
  const number = port === undefined ? USUAL_PORT : Number(port);
  if (!Number.isInteger(number) || number < 1 || number > 65_534) {
    throw new NotAccepted(`${port} is no port.`);
  }
  const site = address === undefined ? `http://127.0.0.1:${number}` : publicOrigin(address);
  return {
    dataFolder: data === undefined ? usualDataFolder() : resolve(data),
    site,
    listen: { host: listen ?? '127.0.0.1', port: number },
    mailHost,
    places: placesOf(site),
    needsSecondFactor,
    allowsLocalPush: process.env['QUENBY_LOCAL_PUSH'] === 'yes',
    grammarServer: grammar,
    certificate: cert && key ? { cert: resolve(cert), key: resolve(key) } : undefined,
  };
}

function publicOrigin(address: string): string {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  // Passwords travel there.
  if (url?.protocol !== 'https:') throw new NotAccepted('The public address begins with https://');
  if (url.pathname !== '/') {
    throw new NotAccepted(`The service needs a name of its own, not a folder like ${url.pathname}`);
  }
  return url.origin;
}

function usualDataFolder(): string {
  const folder = process.env['XDG_DATA_HOME'] || join(homedir(), '.local', 'share');
  return join(folder, 'quenby-service');
}
