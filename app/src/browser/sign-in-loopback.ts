import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { ownServiceAddress, PORTAL_ORIGINS } from '../config/service-addresses';
import type { SignInResult } from '../platform/application-requests';

const LIMIT_MS = 10 * 60_000;
const FIELDS = ['code', 'state', 'error', 'error_description'] as const;

/**
 * People sign in to the hosted service in their own browser, which brings the result back to a small
 * server on this machine. It listens for one answer only.
 */
export class SignInLoopback {
  private current: Listener | null = null;

  constructor(private readonly openExternal: (address: string) => Promise<void>) {}

  /** Where the browser shall come back to. */
  async start(): Promise<{ port: number }> {
    this.current?.end({ error: 'superseded' });
    const listener = new Listener(() => {
      if (this.current === listener) this.current = null;
    });
    this.current = listener;
    return { port: await listener.listen() };
  }

  /** Sends the person to the service, and waits for their return. */
  async wait(authorizeUrl: unknown): Promise<SignInResult> {
    const listener = this.current;
    if (!listener) return { error: 'not_started' };
    if (!isSignInAddress(authorizeUrl)) {
      listener.end({ error: 'superseded' });
      return { error: 'bad_authorize_url' };
    }
    await this.openExternal(authorizeUrl);
    return listener.result;
  }
}

class Listener {
  readonly result: Promise<SignInResult>;
  private settle!: (result: SignInResult) => void;
  private readonly timer = setTimeout(() => this.end({ error: 'timeout' }), LIMIT_MS);
  private readonly server: Server;

  constructor(private readonly ended: () => void) {
    this.result = new Promise(resolve => (this.settle = resolve));
    this.server = createServer((request, response) => {
      const { pathname, searchParams } = new URL(request.url!, 'http://127.0.0.1');
      response.setHeader('Connection', 'close');
      if (pathname !== '/callback') {
        response.writeHead(404).end();
        return;
      }
      const found = FIELDS.map(name => [name, searchParams.get(name)]).filter(([, value]) => value);
      const result: SignInResult = Object.fromEntries(found);
      response.writeHead(200, {
        'Content-Type': 'text/html; charset=utf-8',
        'Cache-Control': 'no-store',
      });
      response.end(answerPage(result));
      this.end(result);
    });
  }

  listen(): Promise<number> {
    return new Promise((resolve, reject) => {
      this.server.once('error', error => {
        this.end({ error: 'not_started' });
        reject(error);
      });
      this.server.listen(0, '127.0.0.1', () => {
        resolve((this.server.address() as AddressInfo).port);
      });
    });
  }

  /** The first result counts. */
  end(result: SignInResult) {
    clearTimeout(this.timer);
    this.server.close();
    this.settle(result);
    this.ended();
  }
}

/** A page could otherwise open any address through us. */
function isSignInAddress(address: unknown): address is string {
  return (
    typeof address === 'string' &&
    // The settings can have named the service after these constants were made.
    [...Object.values(PORTAL_ORIGINS), ownServiceAddress()].some(
      origin => origin !== undefined && address.startsWith(`${origin}/oauth/authorize?`),
    )
  );
}

function answerPage({ error }: SignInResult): string {
  const [title, line] = error
    ? ['Sign-in did not finish', 'Go back to Quenby to try again.']
    : ['You are signed in', 'You can close this tab and go back to Quenby.'];
  return `<!doctype html>
<meta charset="utf-8" />
<title>${title}</title>
<h1>${title}</h1>
<p>${line}</p>
`;
}
