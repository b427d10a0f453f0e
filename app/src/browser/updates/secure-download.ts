import type { IncomingMessage } from 'node:http';
import { get } from 'node:https';

const MAX_REDIRECTS = 3;
/** A server that says nothing for so long has gone. */
const LONGEST_SILENCE_MS = 60_000;

/**
 * Begins to read what lies at an address. Whatever is read here may take the program's place, so every
 * step of the way has to be encrypted.
 */
export async function openSecurely(address: string, redirects = 0): Promise<IncomingMessage> {
  const url = new URL(address);
  if (url.protocol !== 'https:') throw new Error(`updates do not come from ${url.origin}`);
  const response = await answerOf(url);
  const { statusCode = 0, headers } = response;
  if (statusCode === 200) return response;
  response.resume();
  if (statusCode < 300 || statusCode > 399 || !headers.location) {
    throw new Error(`update request failed: HTTP ${statusCode}`);
  }
  if (redirects === MAX_REDIRECTS) throw new Error('too many redirects fetching update');
  return openSecurely(new URL(headers.location, url).href, redirects + 1);
}

function answerOf(url: URL): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const request = get(url, { timeout: LONGEST_SILENCE_MS }, resolve);
    request.on('error', reject);
    request.on('timeout', () => request.destroy(new Error('the update server has fallen silent')));
  });
}
