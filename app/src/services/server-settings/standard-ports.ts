import type { ConnectionSecurity } from '../../flux/models/account';

export type MailProtocol = 'imap' | 'smtp';

/** The ports that servers usually listen at, with the security that is meant by them. */
const STANDARD_PORTS: Readonly<
  Record<MailProtocol, readonly (readonly [port: number, security: ConnectionSecurity])[]>
> = {
  imap: [
    [143, 'none'],
    [993, 'SSL / TLS'],
  ],
  smtp: [
    [25, 'none'],
    [465, 'SSL / TLS'],
    [587, 'STARTTLS'],
  ],
};

export function standardPorts(protocol: MailProtocol): number[] {
  return STANDARD_PORTS[protocol].map(([port]) => port);
}

/** None for a port that says nothing of it. */
export function securityOfPort(
  protocol: MailProtocol,
  port: number,
): ConnectionSecurity | undefined {
  return STANDARD_PORTS[protocol].find(([standard]) => standard === port)?.[1];
}

interface Connection {
  readonly port: number;
  readonly security: string;
}

/** Both, when a provider's entry names only one of them or neither. */
export function completedConnection(
  protocol: MailProtocol,
  given: { readonly port?: string | number; readonly security?: string },
): Connection {
  const port = Number(given.port) || null;
  if (port) {
    return { port, security: given.security || securityOfPort(protocol, port) || 'none' };
  }
  const security = given.security || 'SSL / TLS';
  const ports = STANDARD_PORTS[protocol];
  const [standard] = ports.find(([, itsSecurity]) => itsSecurity === security) ?? ports[0]!;
  return { port: standard, security };
}
