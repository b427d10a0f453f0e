import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { hasNoRoom } from '../../engine/database/sqlite-file';
import { inLanguageOf, localized } from '../language/localized';
import { answerPage } from '../portal/page';
import { html } from '../portal/markup';
import { routes } from '../routes';
import type { Service } from '../service';
import { serveSite } from '../site/site';
import { answerJson } from './answer';
import { notFound, Refusal } from './refusal';
import { partsOf, type Route } from './route';

/** What begins like this is never a file of the site. */
const OWN_PATHS = /^\/(v1|api|mail|metadata|deltas|oauth|portal|o|link)(\/|$)/;

/** What sent mail leads to. It has another name, which pages with blocked pictures do not trust. */
const MARKS = /^\/(o|link)\//;

/** A large attachment takes minutes over a slow line. Not for ever: strangers could keep connections open. */
const LONGEST_REQUEST = 3_600_000;

/** Answers everything that reaches the service by HTTP. */
export class ServiceServer {
  private readonly servers = [this.createServer()];

  constructor(private readonly service: Service) {}

  async listen(): Promise<void> {
    const { site, places, listen } = this.service.settings;
    const ports = [listen.port];
    // On this machine no proxy tells the two names apart.
    if (site.startsWith('http:')) ports.push(Number(places.trackingHost.split(':')[1]));
    while (this.servers.length < ports.length) this.servers.push(this.createServer());
    for (const [index, server] of this.servers.entries()) {
      server.listen(ports[index], listen.host);
      await once(server, 'listening');
    }
  }

  /** Ends also what is still being answered: clients come again by themselves. */
  async end(): Promise<void> {
    await Promise.all(
      this.servers.map(server => {
        const closed = once(server, 'close');
        server.close();
        server.closeAllConnections();
        return closed;
      }),
    );
  }

  private createServer(): Server {
    const times = {
      requestTimeout: LONGEST_REQUEST,
      // Longer than clients keep a connection that rests: they would send into one that is closing.
      keepAliveTimeout: 75_000,
    };
    return createServer(times, (request, response) => {
      void inLanguageOf(request, () => this.answer(request, response));
    });
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    let route: Route | undefined;
    try {
      const { site } = this.service.settings;
      // What begins with two slashes names another host, to which our own pages would then lead.
      if (!URL.canParse(request.url!, site)) throw notFound();
      const { origin, pathname, searchParams: query } = new URL(request.url!, site);
      if (origin !== site) throw notFound();
      this.checkOrigin(request, pathname);
      if (!this.service.people.areThere && !pathname.startsWith('/first/')) {
        throw new Refusal(
          503,
          localized('Nobody can sign in yet: open the link that the service has printed.'),
        );
      }
      const matches = routes.flatMap(each => {
        const parts = partsOf(each, pathname);
        return parts ? [{ route: each, parts }] : [];
      });
      const match = matches.find(each => each.route.method === request.method);
      if (!match) {
        if (matches.length > 0) throw new Refusal(405, 'That cannot be done here.');
        if (OWN_PATHS.test(pathname)) throw notFound();
        return await serveSite(this.service.settings, pathname, request, response);
      }
      ({ route } = match);
      const { parts } = match;
      const answer = await route.answer({ service: this.service, request, response, query, parts });
      if (answer) answerJson(response, 200, answer);
    } catch (error) {
      this.refuse(request, response, error, route);
    }
  }

  /** Other sites in the same browser must not speak in the person's name, nor under another name. */
  private checkOrigin({ headers }: IncomingMessage, pathname: string): void {
    const { site, places } = this.service.settings;
    const isMark = headers.host === places.trackingHost && MARKS.test(pathname);
    if (headers.host !== new URL(site).host && !isMark) {
      throw new Refusal(421, localized('This service is reached at %@', site));
    }
    if (headers.origin !== undefined && headers.origin !== site && !isMark) {
      throw new Refusal(403, 'Requests of other sites are refused.');
    }
  }

  private refuse(
    request: IncomingMessage,
    response: ServerResponse,
    error: unknown,
    route: Route | undefined,
  ): void {
    // The client is gone, or has got part of an answer: it must not take that for the whole.
    if (response.headersSent || response.destroyed) return void response.destroy();
    const isMeant = error instanceof Refusal;
    // Not the address itself, which can hold secrets.
    if (!isMeant) console.error(`${request.method} ${route?.path ?? ''} failed:`, error);
    const { status, message, more } = isMeant ? error : refusalFor(error);
    // Clients read the answer only when they have sent everything.
    request.resume();
    if (request.headers.accept?.includes('text/html')) {
      answerPage(response, { title: 'Quenby', status, content: html`<p>${message}</p>` });
    } else {
      answerJson(response, status, { ...more, error: message });
    }
  }
}

/** What people can do about a full disk is to tell the service's keeper. */
function refusalFor(error: unknown): Refusal {
  const isFull = hasNoRoom(error) || (error as { code?: unknown }).code === 'ENOSPC';
  return isFull
    ? new Refusal(507, localized('The disk of the mail service is full.'))
    : new Refusal(500, localized('Something went wrong.'));
}
