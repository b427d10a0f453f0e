import type { IncomingMessage } from 'node:http';
import { isIPv6 } from 'node:net';

const LOOPBACK = /^127\.|^0:0:0:0$/;

/** Where a request comes from. Only a proxy on this machine is believed about others. */
export function networkAddress({ socket, headers }: IncomingMessage): string {
  const neighbour = networkOf(socket.remoteAddress ?? '');
  const told = String(headers['x-forwarded-for'] ?? '')
    .split(',')
    .pop()!
    .trim();
  return (LOOPBACK.test(neighbour) && networkOf(told)) || neighbour;
}

/** Whoever has one IPv6 address has 2^64 of them, which differ in their second half only. */
function networkOf(address: string): string {
  const [, ipv4] = /^::ffff:(\d+\.\d+\.\d+\.\d+)$/i.exec(address) ?? [];
  if (ipv4 !== undefined) return ipv4;
  if (!isIPv6(address)) return address;
  const [start = [], end = []] = address.split('::').map(half => half.split(':').filter(Boolean));
  const zeros = Array<string>(8 - start.length - end.length).fill('0');
  const groups = address.includes('::') ? [...start, ...zeros, ...end] : start;
  return groups
    .slice(0, 4)
    .map(group => parseInt(group, 16).toString(16))
    .join(':');
}
