/*
 * Runs an HTTP server on the loopback address, turns away requests that fail its checks, and hands
 * the others to a page under a random id. The page answers by that id: the head first, then data,
 * then the end. Open responses wait in a map that these calls share, and leave it when they close.
 * The server lasts until it is stopped, replaced by another call to listen, or the page goes away
 * or loads again.
 */
import { createHash, randomUUID, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import type { HostWindow } from '../../../../host/contract';
import type { McpAnswerHead, McpRequest } from '../../platform/mcp-listener';

/**
 * Counts from before the body is read to the end of the answer; data that arrives in between does
 * not extend it.
 */
const LONGEST_ANSWER_MS = 120_000;
const ENDS_OF_PAGES = ['closed', 'page-gone', 'page-loaded'] as const;

type Page = Pick<HostWindow, 'send' | 'on' | 'off'>;

/**
 * Lets assistants on this computer speak with the page that answers them. Whoever lacks the token, or
 * comes from a web page, does not get that far.
 */
export class McpListener {
  private server: Server | null = null;
  private stopFollowingPage = () => {};
  /**
   * By request id, from before the page hears of the request until the response closes. Answers to
   * an id that is no longer here are dropped.
   */
  private readonly responses = new Map<string, ServerResponse>();

  /** @param readToken asked for every request: the token can change at any time */
  constructor(private readonly readToken: () => Promise<string>) {}

  async listen(page: Page, port: number): Promise<void> {
    await this.stop();
    const server = createServer((request, response) => {
      this.receive(page, port, request, response).catch(error => {
        console.error('[MCP Server] Error handling request:', error);
        if (response.headersSent) response.end();
        else answer(response, 500, { error: 'Internal server error' });
      });
    });
    // An error before the server listens, such as a port in use, rejects the call and leaves no
    // server recorded.
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, '127.0.0.1', resolve);
    });
    // Without a lasting handler, a later error event would be thrown and could end the process.
    server.on('error', error => console.error('[MCP Server] The listener has failed:', error));
    this.server = server;
    this.followPage(page);
    console.log(`[MCP Server] Listening on http://127.0.0.1:${port}/mcp`);
  }

  async stop(): Promise<void> {
    this.stopFollowingPage();
    const { server } = this;
    this.server = null;
    if (!server) return;
    // The callback comes once the connections have ended, so closing starts first, then they are
    // cut, and only then is it awaited. Awaited earlier, it would hang on an open answer.
    const closed = new Promise(resolve => server.close(resolve));
    // Assistants keep their connections, and could go on with them.
    server.closeAllConnections();
    await closed;
  }

  answer(id: string, { status, headers }: McpAnswerHead): void {
    const response = this.responses.get(id);
    if (!response || response.headersSent) return;
    // Pairs such as [["x-session", "1"]] become the flat list that Node takes, in which a name may
    // occur twice. A second head would throw, hence the check above.
    response.writeHead(status, headers.flat());
    // Node would otherwise hold the head back until the first data, which may take long.
    response.flushHeaders();
  }

  /**
   * The head has to come first: on a write without one, Node sends a default head, and the page's
   * own would then be ignored.
   */
  answerData(id: string, bytes: Uint8Array): void {
    this.responses.get(id)?.write(bytes);
  }

  answerEnd(id: string): void {
    const response = this.responses.get(id);
    if (!response) return;
    if (response.headersSent) response.end();
    else answer(response, 500, { error: 'Internal server error' });
  }

  private async receive(
    page: Page,
    port: number,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    const { headers, method = '' } = request;
    const path = pathOf(request);
    if (path === null) return answer(response, 400, { error: 'Bad request' });
    if (path !== '/mcp') return answer(response, 404, { error: 'Not found' });
    // Read for this very request, so a replaced token also counts on connections that are already
    // open.
    if (!isSame(bearerOf(headers.authorization), await this.readToken())) {
      return answer(response, 401, { error: 'Unauthorized' });
    }
    const stranger = foreignHeader(headers, port);
    if (stranger) return answer(response, 403, refusal(`Invalid ${stranger} header`));

    const id = randomUUID();
    const guard = setTimeout(() => {
      console.warn('[MCP Server] Response timeout — forcibly ending hung response');
      response.end();
    }, LONGEST_ANSWER_MS);
    this.responses.set(id, response);
    // Comes after a finished answer as well as after a broken connection, so the page is told in
    // both cases.
    response.once('close', () => {
      clearTimeout(guard);
      this.responses.delete(id);
      page.send('mcp:request-gone', id);
    });
    const asked: McpRequest = {
      url: `http://127.0.0.1:${port}/mcp`,
      method,
      headers: headersForPage(headers),
      body: await text(request),
    };
    // Last, because the page may answer at once and its response must be in the map by then.
    page.send('mcp:request', id, asked);
  }

  /** Without the page nobody would answer. The next one asks anew. */
  private followPage(page: Page): void {
    const end = () => void this.stop();
    for (const event of ENDS_OF_PAGES) page.on(event, end);
    this.stopFollowingPage = () => {
      for (const event of ENDS_OF_PAGES) page.off(event, end);
      this.stopFollowingPage = () => {};
    };
  }
}

/** Null when the request names no address at all. */
function pathOf({ url = '', headers }: IncomingMessage): string | null {
  // Only there to make a relative address parse: "/mcp?x=1" gives "/mcp". A request without a host
  // gets its path here, but fails the later check of that header.
  const base = `http://${headers.host ?? 'localhost'}`;
  return URL.canParse(url, base) ? new URL(url, base).pathname : null;
}

function bearerOf(authorization = ''): string {
  const prefix = 'Bearer ';
  return authorization.startsWith(prefix) ? authorization.slice(prefix.length) : '';
}

/** Takes as long for a token that is nearly right as for any other. */
function isSame(presented: string, token: string): boolean {
  // Digests have equal lengths, which timingSafeEqual demands; it throws for others.
  const digest = (value: string) => createHash('sha256').update(value).digest();
  return timingSafeEqual(digest(presented), digest(token));
}

/** A web page that has its own name lead to this computer still names itself in these. */
function foreignHeader(headers: IncomingMessage['headers'], port: number): string | null {
  const hosts = [`127.0.0.1:${port}`, `localhost:${port}`];
  if (!hosts.includes(headers.host ?? '')) return 'Host';
  const { origin } = headers;
  // Programs that are not browsers usually send no origin. The text "null", which browsers send
  // for some pages, is refused.
  const isOwn = origin === undefined || hosts.some(host => origin === `http://${host}`);
  return isOwn ? null : 'Origin';
}

function headersForPage(headers: IncomingMessage['headers']): McpRequest['headers'] {
  // Node gives header names in lower case, so this one comparison keeps the token from the page.
  return Object.entries(headers).flatMap(([name, value]) =>
    name === 'authorization' || value === undefined ? [] : [[name, String(value)] as const],
  );
}

const refusal = (message: string) => ({
  jsonrpc: '2.0',
  error: { code: -32000, message },
  id: null,
});

function answer(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
}
