import { rootURLForServer } from '../../config/service-root';
import { fetchFromAnywhere } from '../../platform/http-client';
import { sessionExpired } from './session-expiry';
import { identityOfPage } from './stored-identity';

/**
 * Asks the hosted service in the person's name; the browser build's mail comes from there. Fails only
 * when there is no answer. One that refuses the person's token also ends their session here.
 *
 * @param path begins with a slash; ids in it are encoded
 */
export async function askService(path: string, options: RequestInit = {}): Promise<Response> {
  const response = await tellService(path, options);
  if (response.status === 401) sessionExpired();
  return response;
}

/** The same for whoever ends the session anyway. */
export function tellService(
  path: string,
  options: RequestInit = {},
  token = identityOfPage()?.token,
): Promise<Response> {
  const headers = new Headers(options.headers);
  if (token) headers.set('Authorization', `Basic ${btoa(`${token}:`)}`);
  if (typeof options.body === 'string') headers.set('Content-Type', 'application/json');
  return fetchFromAnywhere(`${rootURLForServer('identity')}${path}`, { ...options, headers });
}

/**
 * A service in trouble recovers, and whoever signs in again goes on where they were. What came too slowly (408), or
 * with too much else (429), may come through next time.
 */
export function isRefusedForGood(status: number): boolean {
  return status >= 400 && status < 500 && ![401, 408, 429].includes(status);
}

/** The address of something that belongs to one mailbox. */
export function mailPath(accountId: string, path: string): string {
  return `/mail/${encodeURIComponent(accountId)}/${path}`;
}
