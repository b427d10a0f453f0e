import { lookup as systemLookup, type LookupOptions } from 'node:dns';
import { BlockList, isIP } from 'node:net';

/** This machine, its neighbours, and what has no place on the net. */
const closed = new BlockList();
for (const [address, bits] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const) {
  closed.addSubnet(address, bits, 'ipv4');
}
for (const [address, bits] of [
  ['::', 127],
  ['64:ff9b::', 96],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const) {
  closed.addSubnet(address, bits, 'ipv6');
}

export function isPublicAddress(address: string): boolean {
  const family = isIP(address);
  return family !== 0 && !closed.check(address, family === 6 ? 'ipv6' : 'ipv4');
}

type LookupAnswer = (error: Error | null, address?: unknown, family?: number) => void;

/**
 * Finds the address of a host that a client has named. Asked at the moment of connecting: a name can lead
 * elsewhere from one moment to the next.
 */
export function publicLookup(host: string, options: LookupOptions, answer: LookupAnswer): void {
  systemLookup(host, { ...options, all: true }, (error, addresses) => {
    if (error) return answer(error);
    const allowed = addresses.filter(({ address }) => isPublicAddress(address));
    if (allowed.length === 0) return answer(new Error(`${host} is no public host`));
    if (options.all) answer(null, allowed);
    else answer(null, allowed[0]!.address, allowed[0]!.family);
  });
}
