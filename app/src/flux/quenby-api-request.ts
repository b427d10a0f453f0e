import { rootURLForServer, type ServiceName } from '../config/service-root';
import { fetchFromAnywhere } from '../platform/http-client';
import { identityOfPage } from '../services/hosted-service/stored-identity';
import { APIError } from './errors';
import { IdentityStore } from './stores/identity-store';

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

/** Null when nobody is signed in. The browser build's sign-in leaves the identity in the page's storage. */
export function identityToken(): string | null {
  return identityOfPage()?.token ?? IdentityStore.identity()?.token ?? null;
}
