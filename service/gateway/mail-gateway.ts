import { once } from 'node:events';
import { createServer as createPlainServer, type Server } from 'node:net';
import { createSecureContext, createServer, type Server as SecureServer } from 'node:tls';
import type { Service } from '../service';
import { readCertificate, type Certificate } from './certificate';
import { DeviceLogins } from './device-logins';
import { serveImap } from './imap-gateway';
import { LineSocket } from './line-socket';
import { serveSieve } from './sieve-gateway';
import { serveSmtp } from './smtp-gateway';

const BETWEEN_LOOKS_AT_CERTIFICATE = 12 * 3_600_000;
const BEFORE_NEXT_TRY = 60_000;

/**
 * Where desktops reach the mailboxes of the service, each with a password of its own: the mailbox's own
 * never leaves this machine, and one computer can be shut out alone.
 */
export class MailGateway {
  private readonly servers: Server[] = [];
  private readonly secureServers: SecureServer[] = [];
  private certificate!: Certificate;
  private timer: NodeJS.Timeout | undefined;
  private readonly nextTries = new Set<NodeJS.Timeout>();
  private logins: DeviceLogins | undefined;

  constructor(private readonly service: Service) {}

  /** Resolves when all has been tried once. */
  listen(): Promise<void> {
    return this.keepTrying('Desktops cannot reach the mailboxes', () => this.serve());
  }

  /**
   * When the machine starts, or is being set up, its address, certificate or port may not be there yet. Only what has
   * failed is tried again: the others have people at them.
   */
  private async keepTrying(trouble: string, work: () => Promise<void>, told = ''): Promise<void> {
    await work().catch(({ message }: Error) => {
      if (message !== told) console.error(`${trouble}: ${message}`);
      const next = setTimeout(() => {
        this.nextTries.delete(next);
        void this.keepTrying(trouble, work, message);
      }, BEFORE_NEXT_TRY);
      this.nextTries.add(next);
    });
  }

  private async serve(): Promise<void> {
    const { places, listen, mailHost, certificate } = this.service.settings;
    this.certificate = await readCertificate(this.service);
    // Fails here, and not when half of this has begun, if it is unfinished or has another's key.
    createSecureContext(this.certificate);
    this.timer = setInterval(() => this.renewCertificate(), BETWEEN_LOOKS_AT_CERTIFICATE);
    // With a certificate that others can check it is meant for other computers.
    const host = mailHost ?? (certificate ? undefined : listen.host);
    const logins = new DeviceLogins(this.service);
    this.logins = logins;
    const { imapPort, smtpPort, sievePort } = places.mail;
    for (const [port, serve] of [
      [imapPort, serveImap],
      [smtpPort, serveSmtp],
    ] as const) {
      const server = createServer(this.certificate, socket => {
        const client = new LineSocket(socket);
        // Whatever went wrong between the two, they see a connection that has ended.
        serve(this.service, logins, client).catch(() => client.destroy());
      });
      this.secureServers.push(server);
      await this.keepTrying('Desktops cannot reach the mailboxes', () =>
        this.open(server, port, host),
      );
    }
    // Computers publish filters only where they can check the certificate.
    if (!certificate) return;
    const server = createPlainServer(socket => {
      const client = new LineSocket(socket);
      serveSieve(this.service, logins, client, this.certificate).catch(() => client.destroy());
    });
    await this.keepTrying('Other programs cannot reach the filters', () =>
      this.open(server, sievePort, host),
    );
  }

  /** The proxy gets itself a new one every few weeks, long before the old one ends. */
  private renewCertificate(): void {
    readCertificate(this.service)
      .then(certificate => {
        for (const server of this.secureServers) server.setSecureContext(certificate);
        this.certificate = certificate;
      })
      .catch((error: Error) => console.error(`No new certificate: ${error.message}`));
  }

  private async open(server: Server, port: number, host: string | undefined): Promise<void> {
    server.listen(port, host);
    await once(server, 'listening');
    this.servers.push(server);
  }

  /** Ends the connections of computers that may not come in any more. */
  endRevoked(): void {
    this.logins?.endRevoked();
  }

  end(): void {
    clearInterval(this.timer);
    for (const next of this.nextTries) clearTimeout(next);
    this.logins?.end();
    for (const server of this.servers) server.close();
  }
}
