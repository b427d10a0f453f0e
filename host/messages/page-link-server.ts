import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { WebSocketServer } from 'ws';
import type {
  PageAnswers,
  PageLink,
  PageLinkOptions,
  PageRole,
  SchemeRequest,
  WindowHandler,
} from '../page-link';
import { PAGE_HOST_NAME } from '../page-origin';
import { QuenbyScheme } from '../schemes';
import type { FileHandler } from '../contract';
import type { HostState } from '../../app/src/platform/host-page';
import { hostChannels } from './channels';
import { PageSession, type PageHandlers } from './page-session';
import { ServedFiles, refuse } from './served-files';
import { LINK_ADDRESSES, LINK_PROTOCOL, PASS_HEADER } from './addresses';

/**
 * The pages' server. Every program of this machine can reach its port, and so can any web site
 * whose name leads here. Hence: only our own host name is answered; commands need the secret of a
 * window, which only its page's script knows; and what isn't public needs the cookie that pages get
 * when they start.
 */
export function createPageLink(options: PageLinkOptions): PageLink {
  return new PageLinkServer(options);
}

const COOKIE_NAME = 'quenby-page';

class PageLinkServer implements PageLink {
  private readonly sessions = new Map<number, PageSession>();
  private readonly handlers: PageHandlers;
  private readonly files = new ServedFiles();
  private readonly scheme = new QuenbyScheme();
  private readonly cookie = randomBytes(32).toString('base64url');
  private server: Server | null = null;
  private readonly sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: 512 * 1024 * 1024,
    handleProtocols: () => LINK_PROTOCOL,
  });

  constructor(private readonly options: PageLinkOptions) {
    this.handlers = { onPage: new Map(), onPageSync: new Map(), log: options.log };
  }

  answerAt(server: Server) {
    this.server = server;
    // A connection closed just when a page reuses it would fail a synchronous call.
    server.keepAliveTimeout = 0;
    server.removeAllListeners('request');
    server.on('request', (request, response) => this.answer(request, response));
    server.on('upgrade', (request, socket, head) => this.upgrade(request, socket, head));
  }

  admit(windowId: number, role: PageRole = 'product', answers?: PageAnswers): string {
    this.dismiss(windowId);
    const session = new PageSession(windowId, role, this.handlers, answers);
    this.sessions.set(windowId, session);
    const pass = JSON.stringify(`${windowId}.${session.secret}`);
    // Inside the braces only our script sees the name.
    return `{ const quenbyPagePass = ${pass};\n${this.options.pageScript}\n}`;
  }

  dismiss(windowId: number) {
    this.sessions.get(windowId)?.close();
    this.sessions.delete(windowId);
  }

  send(windowId: number, channel: string, args: readonly unknown[]) {
    this.sessions.get(windowId)?.send(channel, args);
  }

  pushState(windowId: number, state: HostState) {
    // Ahead of everything else: a page that works through a long queue still knows how things are.
    this.sessions.get(windowId)?.send(hostChannels.state, [state], true);
  }

  onPage(channel: string, handler: WindowHandler) {
    this.handlers.onPage.set(channel, handler);
  }

  onPageSync(channel: string, handler: WindowHandler) {
    this.handlers.onPageSync.set(channel, handler);
  }

  async isResponding(windowId: number, withinMs: number): Promise<boolean> {
    return (await this.sessions.get(windowId)?.isResponding(withinMs)) ?? true;
  }

  serve(prefix: string, handler: FileHandler, readers: 'public' | 'pages') {
    this.files.add(prefix, handler, readers);
  }

  serveScheme(host: string, handler: FileHandler) {
    this.scheme.serve(host, handler);
  }

  answerSchemeRequest(request: SchemeRequest) {
    return this.scheme.answer(request);
  }

  async close() {
    for (const windowId of [...this.sessions.keys()]) this.dismiss(windowId);
    this.sockets.close();
    const { server } = this;
    if (!server) return;
    server.closeAllConnections();
    await new Promise(resolve => server.close(resolve));
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    response.setHeader('Content-Security-Policy', this.options.contentSecurityPolicy);
    try {
      if (request.headers.host !== PAGE_HOST_NAME) refuse(response, 403);
      else if (request.method === 'POST') await this.answerCommand(request, response);
      else if (request.method !== 'GET') refuse(response, 403);
      else await this.files.answer(request, response, this.hasCookie(request));
    } catch (error) {
      this.options.log(`The page server could not answer ${request.method} ${request.url}`, error);
      response.destroy();
    }
  }

  private async answerCommand(request: IncomingMessage, response: ServerResponse) {
    const session = this.sessionOf(request.headers[PASS_HEADER]);
    if (!session) return refuse(response, 403);
    if (request.url === LINK_ADDRESSES.boot) {
      session.boot();
      response.setHeader(
        'Set-Cookie',
        `${COOKIE_NAME}=${this.cookie}; HttpOnly; SameSite=Strict; Path=/`,
      );
      response.end(JSON.stringify(this.options.boot(session.windowId)));
    } else if (request.url === LINK_ADDRESSES.call) {
      await session.duringCall(async () => response.end(session.answerNow(await textOf(request))));
    } else {
      refuse(response, 404);
    }
  }

  private upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
    // A page cannot set headers here, but it may name protocols.
    const [protocol, pass] = (request.headers['sec-websocket-protocol'] ?? '').split(/, */);
    const session = protocol === LINK_PROTOCOL ? this.sessionOf(pass) : undefined;
    if (
      request.headers.host !== PAGE_HOST_NAME ||
      request.url !== LINK_ADDRESSES.talk ||
      !session
    ) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
      return;
    }
    this.sockets.handleUpgrade(request, socket, head, client => session.connect(client));
  }

  /** The page that a pass belongs to, which is its window's number and secret. */
  private sessionOf(pass: unknown): PageSession | undefined {
    const [, windowId, secret] = /^(\d+)\.(.+)$/.exec(String(pass)) ?? [];
    const session = this.sessions.get(Number(windowId));
    return session && isSameSecret(secret!, session.secret) ? session : undefined;
  }

  private hasCookie(request: IncomingMessage): boolean {
    const cookies = (request.headers.cookie ?? '').split('; ');
    const cookie = cookies.find(text => text.startsWith(`${COOKIE_NAME}=`));
    return cookie !== undefined && isSameSecret(cookie, `${COOKIE_NAME}=${this.cookie}`);
  }
}

/** In constant time: how long a refusal takes says nothing about the secret. */
function isSameSecret(given: string, secret: string): boolean {
  const [one, other] = [Buffer.from(given), Buffer.from(secret)];
  return one.length === other.length && timingSafeEqual(one, other);
}

async function textOf(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return Buffer.concat(chunks).toString();
}
