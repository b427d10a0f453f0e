import type { SieveLogin } from '../../app/src/platform/managesieve';
import { upstreamOf } from '../gateway/upstream';
import type { Service } from '../service';

/** For the filters of the mailbox's own server. */
export function filterLogin(service: Service, mailboxId: string): SieveLogin {
  const upstream = upstreamOf(service, mailboxId, 'imap');
  const { host, username, password, allowsUnprovenCertificate } = upstream;
  return { host, username, password, allowsUnprovenCertificate };
}

/** A server that answers nothing there keeps no filters. */
export function keepsNoFilters(failure: string): boolean {
  return /Timed out connecting|ECONNREFUSED|EHOSTUNREACH|ENOTFOUND/.test(failure);
}
