import { once } from 'node:events';
import { createServer, type Server } from 'node:tls';
import type { Service } from '../service';
import { readCertificate } from './certificate';
import { DeviceLogins } from './device-logins';
import { serveImap } from './imap-gateway';
import { LineSocket } from './line-socket';
import { serveSmtp } from './smtp-gateway';

/**
 * Where desktops reach the mailboxes of the service, each with a password of its own: the mailbox's own
 * never leaves this machine, and one computer can be shut out alone.
 */
export class MailGateway {
  private readonly servers: Server[] = [];
  private logins: DeviceLogins | undefined;

  constructor(private readonly service: Service) {}

  async listen(): Promise<void> {
    const { places, listen } = this.service.settings;
    const certificate = await readCertificate(this.service);
    // With a certificate that others can check it is meant for other computers.
    const host = this.service.settings.certificate ? undefined : listen.host;
    const logins = new DeviceLogins(this.service);
    this.logins = logins;
    for (const [port, serve] of [
      [places.mail.imapPort, serveImap],
      [places.mail.smtpPort, serveSmtp],
    ] as const) {
      const server = createServer(certificate, socket => {
        const client = new LineSocket(socket);
        // Whatever went wrong between the two, they see a connection that has ended.
        serve(this.service, logins, client).catch(() => client.destroy());
      });
      server.listen(port, host);
      await once(server, 'listening');
      this.servers.push(server);
    }
  }

  /** Ends the connections of computers that may not come in any more. */
  endRevoked(): void {
    this.logins?.endRevoked();
  }

  end(): void {
    this.logins?.end();
    for (const server of this.servers) server.close();
  }
}
