import type SMTPTransport from 'nodemailer/lib/smtp-transport';
import type { ServerLogin } from '../account';
import { tlsOptions } from '../connection/server-trust';

const LONGEST_CONNECT = 20_000;
export const LONGEST_SILENCE = 60_000;
/** Servers write it into each message. The name of this computer is nothing for whoever gets that. */
export const OWN_NAME = '[127.0.0.1]';

/** How to reach the server that takes outgoing mail. */
export function smtpOptions(login: ServerLogin): SMTPTransport.Options {
  const { host, port, security, username, password } = login;
  return {
    name: OWN_NAME,
    host,
    port,
    secure: security === 'tls',
    // Left open, the library would go on in clear when the server does not offer the upgrade.
    requireTLS: security === 'starttls',
    ignoreTLS: security === 'none',
    tls: tlsOptions(login),
    // Some servers inside a company take mail from anyone there.
    ...(username && { auth: { user: username, pass: password } }),
    connectionTimeout: LONGEST_CONNECT,
    greetingTimeout: LONGEST_CONNECT,
    socketTimeout: LONGEST_SILENCE,
  };
}
