import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

export interface DavQuestion {
  readonly method: string;
  readonly path: string;
  readonly text: string;
  /** By their names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
}

export interface RelayedAnswer {
  readonly status: number;
  readonly text?: string;
  readonly headers?: Readonly<Record<string, string>>;
}

/** Asks the server the same, or what is given in its place. */
export type AskServer = (other?: Partial<DavQuestion>) => Promise<RelayedAnswer>;

/** What the relay says in the server's place; with nothing the server is asked. */
type Interference = (
  question: DavQuestion,
  ask: AskServer,
) => Promise<RelayedAnswer | void> | RelayedAnswer | void;

/** Stands between an engine and its calendar server, and can misbehave as proxies and servers do. */
export class DavRelay {
  interfere: Interference = () => undefined;

  private constructor(private readonly server: Server) {}

  static async before(target: string): Promise<DavRelay> {
    const server = createServer();
    const relay = new DavRelay(server);
    server.on('request', async (request, response) => {
      const { method = 'GET', url: path = '/' } = request;
      const headers = { ...request.headers } as Record<string, string>;
      // Of this line alone.
      for (const name of ['host', 'connection', 'content-length']) delete headers[name];
      const question = { method, path, headers, text: await text(request) };
      const ask: AskServer = async other => {
        const { text: body, ...asked } = { ...question, ...other };
        const answer = await fetch(new URL(asked.path, target), {
          method: asked.method,
          headers: asked.headers,
          redirect: 'manual',
          ...(body && { body }),
        });
        const { location, etag } = Object.fromEntries(answer.headers);
        const kept = { ...(location && { location }), ...(etag && { etag }) };
        return { status: answer.status, text: await answer.text(), headers: kept };
      };
      try {
        const answer = (await relay.interfere(question, ask)) ?? (await ask());
        response.writeHead(answer.status, answer.headers);
        response.end(answer.text);
      } catch {
        // The server is away.
        response.destroy();
      }
    });
    await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
    return relay;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/`;
  }

  stop(): void {
    this.server.close();
    this.server.closeAllConnections();
  }
}
