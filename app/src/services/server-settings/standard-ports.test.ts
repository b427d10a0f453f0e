import { expect, it } from 'vitest';
import { completedConnection, type MailProtocol } from './standard-ports';

it.each<[MailProtocol, port: string | number, security: string, ...completed: [number, string]]>([
  ['imap', '', '', 993, 'SSL / TLS'],
  ['imap', '993', '', 993, 'SSL / TLS'],
  ['imap', 1143, '', 1143, 'none'],
  ['imap', '', 'STARTTLS', 143, 'STARTTLS'],
  ['imap', '143', 'SSL / TLS', 143, 'SSL / TLS'],
  ['smtp', 'none', '', 465, 'SSL / TLS'],
  ['smtp', '587', '', 587, 'STARTTLS'],
  ['smtp', '2525', '', 2525, 'none'],
  ['smtp', '', 'STARTTLS', 587, 'STARTTLS'],
  ['smtp', '', 'none', 25, 'none'],
])('completes %s port "%s" with security "%s"', (protocol, port, security, ...completed) => {
  const connection = completedConnection(protocol, { port, security });
  expect([connection.port, connection.security]).toEqual(completed);
});
