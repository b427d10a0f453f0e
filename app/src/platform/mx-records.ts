import { askHost } from './host-requests';

/** The hosts that take mail for a domain, in lower case. Empty when nobody knows any. */
export async function mxRecordsForDomain(domain: string): Promise<readonly string[]> {
  try {
    const hosts = await askHost('dns:mx-records', domain);
    return hosts.map(host => host.toLowerCase());
  } catch {
    return [];
  }
}
