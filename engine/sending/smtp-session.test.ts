import { once } from 'node:events';
import { createServer, type AddressInfo, type Socket } from 'node:net';
import os from 'node:os';
import { expect, it, vi } from 'vitest';
import type { ServerLogin } from '../account';
import type { EngineLog } from '../log';
import { untilArrived } from './arrival';
import { SmtpSession } from './smtp-session';

vi.mock('./arrival', async importActual => {
  const actual = await importActual<typeof import('./arrival')>();
  return { untilArrived: vi.fn(actual.untilArrived) };
});

const ANSWERS: Readonly<Record<string, string>> = { DATA: '354 Go on', EHLO: '250 Hello' };

const greetings: string[] = [];

/** Hands over a message to a server that does not read it, and breaks the line. */
async function sendInVain(beforeEnd: () => void): Promise<void> {
  let line!: Socket;
  const server = createServer(socket => {
    line = socket;
    socket.write('220 Hello\r\n');
    socket
      .on('error', () => undefined)
      .on('data', data => {
        const command = data.toString().slice(0, 4);
        if (command === 'EHLO') greetings.push(data.toString().trim());
        socket.write(`${ANSWERS[command] ?? '250 Fine'}\r\n`);
        // From now on the system keeps what the client sends.
        if (command === 'DATA') socket.pause();
      });
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const login = { host: '127.0.0.1', port, security: 'none', username: '' } as ServerLogin;
  const session = await SmtpSession.open(login, { isVerbose: false } as EngineLog);
  const envelope = { from: 'ann@example.org', to: ['ben@example.org'] };
  const sending = session.send(envelope, Buffer.alloc(1_000_000, 'a\r\n'), beforeEnd);
  await expect.poll(() => line.isPaused()).toBe(true);
  setTimeout(() => line.resetAndDestroy(), 300);
  await expect(sending).rejects.toThrow();
  server.close();
}

it('does not take a message for sent that has only left the program', async () => {
  // Servers write the greeting into each message, where it would tell the same of all aliases.
  vi.spyOn(os, 'hostname').mockReturnValue('nora.example.org');
  const beforeEnd = vi.fn();
  await sendInVain(beforeEnd);
  expect(beforeEnd).not.toHaveBeenCalled();
  expect(greetings).toEqual(['EHLO [127.0.0.1]']);
});

it('says nothing more of a message once its try has failed', async () => {
  let arrive!: (isThere: boolean) => void;
  vi.mocked(untilArrived).mockReturnValueOnce(new Promise(resolve => (arrive = resolve)));
  const beforeEnd = vi.fn();
  await sendInVain(beforeEnd);
  arrive(true);
  await new Promise(setImmediate);
  expect(beforeEnd).not.toHaveBeenCalled();
});
