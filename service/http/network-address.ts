import type { IncomingMessage } from 'node:http';

const LOOPBACK = /^(::ffff:)?127\.|^::1$/;

/** Where a request comes from. Only a proxy on this machine is believed about others. */
export function networkAddress({ socket, headers }: IncomingMessage): string {
  const neighbour = socket.remoteAddress ?? '';
  const told = String(headers['x-forwarded-for'] ?? '')
    .split(',')
    .pop()!
    .trim();
  return (LOOPBACK.test(neighbour) && told) || neighbour;
}
