/*
 * Drives the server without a network: the stubbed platform hands over the listener that start()
 * registers, and the test calls it with requests of its own.
 */
import { expect, it, vi } from 'vitest';
import { McpHttpServer } from './mcp-http-server';

let answer: (request: Request) => Promise<Response>;

vi.mock('./mcp-tools', () => ({ registerTools: () => {} }));
vi.mock('quenby-exports', () => ({
  Platform: {
    listenForAssistants: async (_port: number, listener: typeof answer) => void (answer = listener),
    mcpBridge: { stopListening: async () => {} },
  },
}));

/**
 * Sends the same parameters with every method. Without a session id the header is left out, as for
 * a first request.
 */
const call = (method: string, session?: string) =>
  answer(
    new Request('http://127.0.0.1/mcp', {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        Accept: 'application/json, text/event-stream',
        ...(session && { 'Mcp-Session-Id': session }),
      },
      body: JSON.stringify({
        ...{ jsonrpc: '2.0', id: 1, method },
        params: {
          protocolVersion: '2025-06-18',
          capabilities: {},
          clientInfo: { name: 'a', version: '1' },
        },
      }),
    }),
  );

it('forgets visits that nobody has ended, but not an assistant that is still at work', async () => {
  const server = new McpHttpServer();
  await server.start(1);
  const begin = async () => (await call('initialize')).headers.get('mcp-session-id')!;
  const atWork = await begin();
  const left = await begin();
  // Together with the first two this passes the limit of 50 sessions. Each ping moves the working
  // session to the end, so the abandoned one is the oldest when the 51st opens, and is closed
  // first.
  for (let visit = 0; visit < 60; visit++) {
    await begin();
    expect((await call('ping', atWork)).status).toBe(200);
  }
  // An id that is no longer known gets 404, while a request without any id would get 400.
  expect((await call('ping', left)).status).toBe(404);
  await server.stop();
});
