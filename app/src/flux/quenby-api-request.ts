import { IDENTITY_ROOTS } from '../config/service-addresses';
import type {} from '../global/app-env';
import { hostOfWindow } from '../platform/current-platform';
import { fetchFromAnywhere } from '../platform/http-client';
import { APIError } from './errors';
import { IdentityStore } from './stores/identity-store';

/** Which installation of the hosted service the client talks to. */
export type ServiceEnvironment = keyof typeof IDENTITY_ROOTS;

export type ServiceName = 'identity';

/** What an `APIError` can have as its status, for whoever wants to know what to do about it. */
const TimeoutErrorCodes: readonly (number | string)[] = [
  0,
  408,
  'ETIMEDOUT',
  'ESOCKETTIMEDOUT',
  'ECONNRESET',
  'ENETDOWN',
  'ENETUNREACH',
];
const PermanentErrorCodes: readonly (number | string)[] = [
  400,
  401,
  402,
  403,
  404,
  405,
  429,
  500,
  'ENOTFOUND',
  'ECONNREFUSED',
  'EHOSTDOWN',
  'EHOSTUNREACH',
];
const CanceledErrorCodes: readonly (number | string)[] = [-123, 'ECONNABORTED'];
const SampleTemporaryErrorCode = 504;

/** The person's setting, else that of whoever has started the program. */
export function resolveEnv(): ServiceEnvironment {
  const set = globalThis.AppEnv?.config?.get('env');
  if (isEnvironment(set)) return set;
  const started = hostOfWindow()?.boot.environment.QUENBY_ENV;
  return isEnvironment(started) ? started : 'production';
}

export function rootURLForServer(server: ServiceName): string {
  if (server !== 'identity') {
    throw new Error('rootURLForServer: You must provide a valid `server` value');
  }
  return IDENTITY_ROOTS[resolveEnv()];
}

export interface ServiceRequest extends Omit<RequestInit, 'body' | 'headers'> {
  readonly server: ServiceName;
  /** Begins with a slash. */
  readonly path: string;
  /** A form, or what shall be sent as JSON. */
  readonly body?: unknown;
}

/** Asks the hosted service in the person's name. Fails with an `APIError` for whatever goes wrong. */
export async function makeRequest<Answer = any>({
  server,
  path,
  body,
  ...options
}: ServiceRequest): Promise<Answer> {
  const address = `${rootURLForServer(server)}${path}`;
  const description = `${options.method ?? 'GET'} ${address}`;
  const isForm = body instanceof FormData;
  const token = identityToken();
  let response: Response;
  try {
    response = await fetchFromAnywhere(address, {
      ...options,
      headers: {
        Accept: 'application/json',
        ...(token && { Authorization: `Basic ${btoa(`${token}:`)}` }),
        ...(!isForm && { 'Content-Type': 'application/json' }),
      },
      ...(body !== undefined && { body: isForm ? body : JSON.stringify(body) }),
    });
  } catch (error) {
    throw new APIError(`${description} failed`, { cause: error });
  }
  if (!response.ok) {
    const { status, statusText } = response;
    const error = new APIError(`${description} returned ${status} ${statusText}`);
    error.statusCode = status;
    const said = await response.json().catch(() => null);
    if (typeof said?.error === 'string') error.serverMessage = said.error;
    throw error;
  }
  try {
    return await response.json();
  } catch (error) {
    throw new APIError(`${description} returned invalid JSON: ${error}`, { cause: error });
  }
}

interface StaticAsset {
  readonly filename: string;
  readonly blob: Blob | string;
}

/** Puts a file on the web and gives its address. */
export function postStaticAsset({ filename, blob }: StaticAsset): Promise<string> {
  const file = typeof blob === 'string' ? new Blob([blob], { type: 'text/plain' }) : blob;
  const form = new FormData();
  form.set('filename', filename);
  form.set('file', file, filename);
  return publish('/api/save-public-asset', form);
}

/** Puts a page on the web under a key and gives its address. */
export function postStaticPage(page: { html: string; key: string }): Promise<string> {
  const { key, html } = page;
  return publish('/api/share-static-page', { key, html });
}

async function publish(path: string, body: object): Promise<string> {
  return (await makeRequest({ server: 'identity', method: 'POST', path, body })).link;
}

export const QuenbyAPIRequest = {
  TimeoutErrorCodes,
  PermanentErrorCodes,
  CanceledErrorCodes,
  SampleTemporaryErrorCode,
  rootURLForServer,
  makeRequest,
  postStaticPage,
  postStaticAsset,
};

function isEnvironment(name: unknown): name is ServiceEnvironment {
  return typeof name === 'string' && Object.hasOwn(IDENTITY_ROOTS, name);
}

/** Null when nobody is signed in. The browser build's sign-in leaves the identity in the page's storage. */
export function identityToken(): string | null {
  try {
    const { token } = JSON.parse(localStorage.getItem('quenby.identity')!);
    if (token) return token;
  } catch {
    // Nobody has signed in there.
  }
  return IdentityStore.identity()?.token ?? null;
}
