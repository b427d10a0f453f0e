import type { SessionBus } from '../session-bus';
import type { DesktopBus } from './desktop-bus';

const MANAGER = 'org.gnome.SessionManager';
const MANAGER_PATH = '/org/gnome/SessionManager';
const CLIENT = 'org.gnome.SessionManager.ClientPrivate';

/**
 * Calls back when the person logs out. GNOME and its relatives tell only programs that have signed on, wait for
 * them, and then take the display away from all: what somebody has typed last would go with it.
 */
export function onSessionEnd(desktopBus: DesktopBus, desktopName: string, end: () => void): void {
  desktopBus.onConnect(async bus => {
    if (!(await bus.hasOwner(MANAGER))) return;
    const [own] = (await bus.call({
      destination: MANAGER,
      path: MANAGER_PATH,
      interface: MANAGER,
      member: 'RegisterClient',
      signature: 'ss',
      body: [desktopName, process.env.DESKTOP_AUTOSTART_ID ?? ''],
    })) as [string];
    // Everybody may hear what the others are asked, and an editor with unsaved text has another answer.
    await bus.onSignal({ interface: CLIENT, path: own }, ({ member }) => {
      // Its dialog would otherwise name us as a program that is still busy.
      if (member === 'QueryEndSession') void agree(bus, own);
      // The end of our connection is the answer.
      if (member === 'EndSession' || member === 'Stop') end();
    });
  });
}

async function agree(bus: SessionBus, path: string): Promise<void> {
  const answer = { member: 'EndSessionResponse', signature: 'bs', body: [true, ''] };
  await bus.call({ destination: MANAGER, path, interface: CLIENT, ...answer }).catch(() => {});
}
