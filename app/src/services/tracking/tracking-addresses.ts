import { TRACKING_HOSTS } from '../../config/service-addresses';
import { resolveEnv } from '../../config/service-root';

const TOKEN_BYTES = 16;
/** No certificate is made for it. */
const LOOPBACK = /^127\.0\.0\.1(?::|$)/;

/** The server that counts: scheme, host and port. */
export function trackingOrigin(): string {
  const host = TRACKING_HOSTS[resolveEnv()];
  return `${LOOPBACK.test(host) ? 'http' : 'https'}://${host}`;
}

/** Names a message to that server, which asks for nothing else: nobody may guess it. */
export function newTrackingToken(): string {
  return base64(crypto.getRandomValues(new Uint8Array(TOKEN_BYTES)))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');
}

/** Says whose copy of a message an address stands in. */
export function recipientQuery(recipient: { readonly email: string } | null | undefined): string {
  return recipient ? `?recipient=${encodeURIComponent(encodedAddress(recipient.email))}` : '';
}

export function encodedAddress(email: string): string {
  return base64(new TextEncoder().encode(email));
}

function base64(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes));
}
