/*
 * Checks over real local sockets that joining a client that has already left ends the mail
 * server's side, and that a close handler added too late still runs.
 */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { expect, it } from 'vitest';
import { LineSocket } from './line-socket';

it('ends the connection to a mail server whose computer has left meanwhile', async () => {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const open = async () => {
    const arrived = once(server, 'connection') as Promise<[Socket]>;
    const socket = connect(port, '127.0.0.1');
    return { socket, other: (await arrived)[0].resume() };
  };
  const [computer, mailServer] = [await open(), await open()];
  const client = new LineSocket(computer.socket);
  computer.other.destroy();
  // The join has to come after this event: the case under test is a socket already destroyed,
  // which will not report its closing again.
  await once(computer.socket.resume(), 'close');
  const isLeft = once(mailServer.other, 'close');
  client.join(new LineSocket(mailServer.socket));
  await isLeft;
  let isTold = false;
  client.onClose(() => (isTold = true));
  expect(isTold).toBe(true);
  server.close();
});
