import type { SieveLogin } from '../../app/src/platform/managesieve';
import { upstreamOf } from '../gateway/upstream';
import type { Service } from '../service';

/** For the filters of the mailbox's own server. */
export function filterLogin(service: Service, mailboxId: string): SieveLogin {
  const upstream = upstreamOf(service, mailboxId, 'imap');
  const { port: _port, security: _security, ...login } = upstream;
  return login;
}
