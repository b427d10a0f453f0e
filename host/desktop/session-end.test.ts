/*
 * Plays the session manager on a second bus connection and checks onSessionEnd against it. The
 * program signs on and gets an object path, agrees to QueryEndSession on that path, and calls back
 * only at EndSession.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startSessionBus, type SessionBus } from '../../testing/session-bus';
import { SessionBus as BusConnection } from '../session-bus';
import { DesktopBus } from './desktop-bus';
import { onSessionEnd } from './session-end';

const PATH = '/org/gnome/SessionManager';
const CLIENT_PATH = `${PATH}/Client7`;
const CLIENT = 'org.gnome.SessionManager.ClientPrivate';

let bus: SessionBus;
let manager: BusConnection;

beforeEach(async () => {
  bus = await startSessionBus({ keyring: false });
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', bus.address);
  manager = await BusConnection.connect();
});
afterEach(async () => {
  manager.close();
  vi.unstubAllEnvs();
  await bus.stop();
});

it('agrees when the person is about to log out, and tells the program when they do', async () => {
  const signOn = vi.fn(() => [CLIENT_PATH]);
  const respond = vi.fn();
  manager.serve(PATH, {
    'org.gnome.SessionManager': { methods: { RegisterClient: { answer: 'o', run: signOn } } },
  });
  manager.serve(CLIENT_PATH, { [CLIENT]: { methods: { EndSessionResponse: { run: respond } } } });
  // The name must be taken before the desktop opens: onSessionEnd asks for its owner once per
  // connection and gives up if there is none.
  await manager.takeName('org.gnome.SessionManager');
  const tell = (member: string, path = CLIENT_PATH) =>
    manager.signal({ path, interface: CLIENT, member, signature: 'u', body: [0] });

  const desktop = new DesktopBus(() => {});
  const end = vi.fn();
  onSessionEnd(desktop, 'quenby.desktop', end);
  desktop.open();
  await vi.waitFor(() => expect(signOn).toHaveBeenCalledWith('quenby.desktop', ''));
  // Signing on comes before listening, so a signal sent right after it may be missed; both are
  // repeated until an answer comes. The foreign signals go out first in each round, so a wrongly
  // accepted EndSession would already have called end by the check below.
  await vi.waitFor(() => {
    // That of another program, which may not agree.
    for (const member of ['QueryEndSession', 'EndSession']) tell(member, `${PATH}/Client8`);
    tell('QueryEndSession');
    expect(respond).toHaveBeenCalledWith(true, '');
  });
  expect(end).not.toHaveBeenCalled();
  tell('EndSession');
  await vi.waitFor(() => expect(end).toHaveBeenCalled());
  desktop.close();
});
