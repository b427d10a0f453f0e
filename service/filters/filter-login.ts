import type { SieveLogin } from '../../app/src/platform/managesieve';
import { upstreamOf } from '../gateway/upstream';
import type { Service } from '../service';

/** For the filters of the mailbox's own server. */
export function filterLogin(service: Service, mailboxId: string): SieveLogin {
  const upstream = upstreamOf(service, mailboxId, 'imap');
  const { host, username, password, allowsUnprovenCertificate } = upstream;
  return { host, username, password, allowsUnprovenCertificate };
}
