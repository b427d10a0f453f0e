import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, it } from 'vitest';
import { beginPackedLines } from './lines';

it.each([
  ['gzip, br', 'gzip'],
  ['identity', null],
])('sends each line at once to whoever takes %s', async (accepted, encoding) => {
  const server = createServer((request, response) => {
    beginPackedLines(request, response).write('{"mail":1}\n');
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const headers = { 'Accept-Encoding': accepted };
  const answer = await fetch(`http://127.0.0.1:${port}`, { headers });
  expect(answer.headers.get('Content-Encoding')).toBe(encoding);
  const { value } = await answer.body!.getReader().read();
  expect(new TextDecoder().decode(value)).toBe('{"mail":1}\n');
  server.closeAllConnections();
  server.close();
});
