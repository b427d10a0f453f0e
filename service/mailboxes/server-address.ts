import type { MailProtocol } from '../../app/src/services/server-settings/standard-ports';
import { NotAccepted } from '../not-accepted';
import type { MailboxSettings } from './mailboxes';

const SECURITIES: Readonly<Record<string, string>> = {
  'tls:': 'SSL / TLS',
  'starttls:': 'STARTTLS',
  'plain:': 'none',
};

/** Reads a mail server that somebody has typed, as in "tls://mail.example.org:993". */
export function serverFrom(protocol: MailProtocol, address: string): MailboxSettings {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  const security = url && SECURITIES[url.protocol];
  if (!security || !url.hostname || !url.port) {
    throw new NotAccepted(
      `“${address}” names no server. Write it like tls://mail.example.org:993; starttls:// and plain:// are known too.`,
    );
  }
  return {
    [`${protocol}_host`]: url.hostname,
    [`${protocol}_port`]: Number(url.port),
    [`${protocol}_security`]: security,
  };
}
