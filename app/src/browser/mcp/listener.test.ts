import { EventEmitter, once } from 'node:events';
import { Agent, createServer, request, type IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { findFreePort } from '../../../../testing/free-port';
import type { McpRequest } from '../../platform/mcp-listener';
import { McpListener } from './listener';

/** A page that says what it was asked. */
class Page extends EventEmitter {
  readonly gone: string[] = [];
  holdsBack = false;

  send(channel: string, id: string, asked: McpRequest) {
    if (channel === 'mcp:request-gone') this.gone.push(id);
    if (channel !== 'mcp:request') return;
    listener.answer(id, { status: 200, headers: [['x-session', '1']] });
    listener.answerData(id, Buffer.from(JSON.stringify(asked)));
    if (!this.holdsBack) listener.answerEnd(id);
  }
}

const log = { output: '' };
let token = 'secret';
let page: Page;
let port: number;
let listener: McpListener;

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((...words) => void (log.output += words.join(' ')));
  }
  token = 'secret';
  page = new Page();
  port = await findFreePort();
  listener = new McpListener(async () => token);
  await listener.listen(page as never, port);
});
afterEach(async () => {
  await listener.stop();
  vi.restoreAllMocks();
});

async function ask(path = '/mcp', headers: Record<string, string> = {}, agent?: Agent) {
  const all = { authorization: 'Bearer secret', ...headers };
  const asked = request({ port, path, headers: all, method: 'POST', ...(agent && { agent }) });
  asked.end('{}');
  const [response] = (await once(asked, 'response')) as [IncomingMessage];
  return response;
}

// The order of the checks shows here: a wrong path gives 404 even without a token, and the wrong
// hosts and origins get 403 because they come with the right token. The host "a b" makes no valid
// address, hence 400.
it.each([
  ['/mcp?x=1', {}, 200],
  ['/mcp/', { authorization: '' }, 404],
  ['/MCP', {}, 404],
  ['/mcp', { authorization: '' }, 401],
  ['/mcp', { authorization: 'secret' }, 401],
  ['/mcp', { authorization: 'bearer secret' }, 401],
  ['/mcp', { authorization: 'Bearer secret2' }, 401],
  ['/mcp', { host: 'evil.example' }, 403],
  ['/mcp', { host: 'a b' }, 400],
  ['/mcp', { origin: 'http://evil.example' }, 403],
  ['/mcp', { origin: 'null' }, 403],
])('answers %s with %j by %i', async (path, headers, status) => {
  expect((await ask(path, headers)).statusCode).toBe(status);
});

it('hands the page all but the token', async () => {
  const answer = await text(await ask('/mcp', { 'mcp-session-id': '7' }));
  expect(JSON.parse(answer)).toMatchObject({ method: 'POST', body: '{}' });
  expect(answer).toContain('["mcp-session-id","7"]');
  expect(answer + log.output).not.toContain('secret');
});

it('locks out who has the former token, also on a connection that is still open', async () => {
  // One socket at most, kept alive, makes the second request use the connection of the first. That
  // works only once the first answer has been read to its end.
  const agent = new Agent({ keepAlive: true, maxSockets: 1 });
  await text(await ask('/mcp', {}, agent));
  token = 'other';
  expect((await ask('/mcp', {}, agent)).statusCode).toBe(401);
  agent.destroy();
});

it.each(['stop', 'page-gone'])('ends every connection after "%s"', async reason => {
  page.holdsBack = true;
  const open = await ask();
  // The expectation is attached before the connection breaks, so that the rejection does not go
  // unhandled.
  const end = expect(text(open)).rejects.toThrow();
  if (reason === 'stop') await listener.stop();
  else page.emit(reason);
  await end;
  await expect.poll(() => ask().catch(({ code }) => code)).toBe('ECONNREFUSED');
  expect(page.gone).toHaveLength(1);
});

it('says when another program has the port', async () => {
  const other = createServer().listen(0, '127.0.0.1');
  await once(other, 'listening');
  const { port: taken } = other.address() as { port: number };
  await expect(listener.listen(page as never, taken)).rejects.toMatchObject({ code: 'EADDRINUSE' });
  other.close();
});

it('ends an answer that takes longer than two minutes', async () => {
  page.holdsBack = true;
  // Must come before the request, or the listener would set its limit on the real clock. Other
  // timers stay real for the sake of the network. At the limit the answer ends normally, so
  // reading it succeeds, unlike after a stop.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const open = text(await ask());
    vi.advanceTimersByTime(120_000);
    await open;
  } finally {
    vi.useRealTimers();
  }
});
