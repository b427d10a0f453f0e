/*
 * Checks the launcher's number from both ends: a second connection to a bus listens for the
 * signals that the module sends, and the raw bytes are compared with offsets worked out by hand.
 * Each test gets a bus of its own, while the module keeps its connection and serial from one test
 * to the next.
 */
import { once } from 'node:events';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SessionBus as BusConnection, type BusSignal } from '../../../../host/session-bus';
import { startSessionBus, type SessionBus } from '../../../../testing/session-bus';
import { marshalHello, marshalMessage } from './launcher-entry-messages';
import { APP_URI, emitLauncherEntryBadge, sanitizeCount } from './linux-launcher-entry';

const INTERFACE = 'com.canonical.Unity.LauncherEntry';

let bus: SessionBus;
let launcher: BusConnection;
let heard: BusSignal[];

beforeEach(async () => {
  bus = await startSessionBus({ keyring: false });
  launcher = await BusConnection.connect(bus.address);
  heard = [];
  // Listening has to begin before the first number goes out, as a bus does not repeat signals.
  await launcher.onSignal({ interface: INTERFACE }, signal => heard.push(signal));
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  launcher.close();
  await bus.stop();
});

it('has launchers show each number, and hide it again', async () => {
  // The first number opens the connection and the other two wait for the greeting, so this also
  // tests that the queue keeps its order.
  for (const count of [5, 999, 0]) emitLauncherEntryBadge(count);
  await vi.waitFor(() => expect(heard).toHaveLength(3));
  const [first] = heard;
  expect(first).toMatchObject({
    path: '/com/canonical/unity/launcherentry/quenby',
    member: 'Update',
  });
  const shown = heard.map(({ body: [address, properties] }) => {
    // Each property is a name with a variant, and the variant holds its type and a list with the
    // one value.
    const values = (properties as [string, [unknown, [unknown]]][]).map(([, [, [value]]]) => value);
    return [address, ...values];
  });
  expect(shown).toEqual([
    [APP_URI, 5, true],
    [APP_URI, 999, true],
    [APP_URI, 0, false],
  ]);
});

it('lays its messages out as the protocol wants them', () => {
  const hello = marshalHello(7);
  // Offset 8 holds the serial and 12 the length of the fields: 109 bytes after the first 16 end at
  // 125, padded to 128. There is no body.
  expect([hello.length, hello.readUInt32LE(8), hello.readUInt32LE(12)]).toEqual([128, 7, 109]);
  const message = marshalMessage(
    1,
    `application://${'x'.repeat(9)}`,
    3,
    true,
    `/${'p'.repeat(35)}`,
  );
  // The body runs from 144 to 228, which makes 84.
  expect(message.readUInt32LE(4)).toBe(84);
  expect(message.readUInt32LE(12)).toBe(124);
  // In the body, the address ends at 28, the array begins at 32, and the name and type of the
  // count end at 45, so the number is aligned to 48.
  expect(message.readBigInt64LE(144 + 48)).toBe(3n);
  // The signal's buffer has 512 bytes, and header and address together need more.
  expect(() => marshalMessage(1, 'x'.repeat(400), 3, true)).toThrow(RangeError);
});

it.each([
  [3.7, 3],
  [-2, 0],
  [NaN, 0],
  [Infinity, 0],
])('takes %d for %d', (count, shown) => expect(sanitizeCount(count)).toBe(shown));

it('tries again after a bus has refused it', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const path = join(tmpdir(), `quenby-refusing-${process.pid}`);
  const refusing = createServer(socket => socket.once('data', () => socket.write('REJECTED\r\n')));
  await once(refusing.listen(path), 'listening');
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', `unix:path=${path},guid=1`);
  // Sending is repeated because the refusal arrives later, and a connection left from the test
  // before may first have to close.
  await vi.waitFor(() => {
    emitLauncherEntryBadge(1);
    expect(warn).toHaveBeenCalledWith('[launcher-badge] D-Bus auth failed:', 'REJECTED');
  });
  refusing.close();
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
  // A try at the refusing server may still be open and loses its number, so several may be needed.
  await vi.waitFor(() => {
    emitLauncherEntryBadge(2);
    expect(heard.length).toBeGreaterThan(0);
  });
  warn.mockRestore();
});
