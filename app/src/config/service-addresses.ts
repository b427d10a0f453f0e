import { hostOfWindow, isBrowser } from '../platform/current-platform';
import { placesOf } from './service-places';

/**
 * The address of the service that this person, or somebody for them, runs. The browser client comes from
 * there; a desktop is told by `QUENBY_SERVICE` and keeps it in its settings. Most people have none.
 */
export function ownServiceAddress(): string | undefined {
  const { process, location } = globalThis as {
    process?: { env?: Readonly<Record<string, string | undefined>> };
    location?: { origin: string };
  };
  // A page of no site has the origin "null".
  if (isBrowser()) return location?.origin === 'null' ? undefined : location?.origin;
  const told = hostOfWindow()?.boot.environment ?? process?.env;
  return told?.QUENBY_SERVICE || undefined;
}

const ownAddress = ownServiceAddress();
/** That service is the environment "staging". It speaks plain HTTP on this machine. */
const own = ownAddress === undefined ? undefined : placesOf(ownAddress);

/**
 * Where the hosted service lives on the web. Whoever runs it puts their own domain here; until then
 * these names belong to nobody, so that no stranger can receive what is meant for the service.
 */
export const WEB_DOMAIN = 'kestova.example';

/** Without a service the client speaks of other providers only. */
export const HAS_HOSTED_SERVICE = own !== undefined;

/** Texts of the language files still name it. */
export const FORMER_WEB_DOMAIN = 'pellamy.example';

/**
 * What people see who have heard of the program. As long as the domain belongs to nobody there is no such
 * site: then nothing leads there, neither from the windows nor from the mail that people send.
 */
export const WEB_SITE = WEB_DOMAIN.endsWith('.example') ? undefined : `https://${WEB_DOMAIN}/`;

const onWebSite = (path: string) => WEB_SITE && `${WEB_SITE}${path}`;

/**
 * The small pictures that lead from a signature to its writer's pages elsewhere. Recipients fetch them, so
 * a service that only this machine can reach is no place for them.
 */
export const SIGNATURE_ICONS = own?.site.startsWith('https:')
  ? `${own.site}/signature-assets/`
  : onWebSite('signature-assets/');

export const SUPPORT_ADDRESS = onWebSite('contact');

/** Stands behind the "@" in the Message-ID of everything that is written in the client. */
export const MESSAGE_ID_DOMAIN = `mail.${WEB_DOMAIN}`;

export const SUPPORT_EMAIL = WEB_SITE && `support@${WEB_DOMAIN}`;

/** Pages for people who are signed in to the service. */
export const HOSTED_SITE = own?.site ?? `https://${WEB_DOMAIN}`;

/** The service's mail server. An account on it is one of the service's mailboxes. */
export const KESTOVA_PRESET = own?.mail.host ?? `mail.${WEB_DOMAIN}`;

/** How that server is reached on this machine; elsewhere as everybody would expect. */
export const KESTOVA_MAIL = own?.mail;

/** The service's own server, for each environment that the client can run in. */
export const IDENTITY_ROOTS = {
  development: 'http://127.0.0.1:5101',
  staging: own?.site ?? `https://api-staging.${WEB_DOMAIN}`,
  production: `https://api.${WEB_DOMAIN}`,
} as const;

/** Where newer releases of the program lie. */
export const UPDATE_HOSTS = {
  staging: `https://updates-staging.${WEB_DOMAIN}`,
  production: `https://updates.${WEB_DOMAIN}`,
} as const;

/** Where people find the program. */
export const DOWNLOAD_SITE = WEB_SITE && `${UPDATE_HOSTS.production}/`;

/** Where people sign in to the service, and manage what they have there. */
export const PORTAL_ORIGINS = {
  staging: own?.site ?? `https://portal-staging.${WEB_DOMAIN}`,
  production: `https://portal.${WEB_DOMAIN}`,
} as const;

/** By these names the browser client and the desktop ask the service to sign somebody in. */
export const WEB_CLIENT_ID = '27d66a8c-4e40-4c8e-85ee-abea908f6188';
export const DESKTOP_CLIENT_ID = '3cc79c46-df22-4866-b6ed-ac7d50a6d5ad';

/**
 * Where links in sent mail lead when the person wants to know who follows them, and where the pictures
 * lie that tell who has read it.
 */
export const TRACKING_HOSTS = {
  development: '127.0.0.1:5101',
  staging: own?.trackingHost ?? `link-staging.${WEB_DOMAIN}`,
  production: `link.${WEB_DOMAIN}`,
} as const;

/** Knows a picture for many e-mail addresses. It is asked by a digest, never by the address itself. */
export const AVATAR_SERVICE = 'https://www.gravatar.com';

/** Where people manage the contacts of a Google account. */
export const GOOGLE_CONTACTS_SITE = 'contacts.google.com';

/** Shows the place whose address follows. */
export const MAP_SEARCH = 'https://www.google.com/maps?q=';
