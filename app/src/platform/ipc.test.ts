import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { BrowserIpcBus } from './browser-ipc-bus';
import type { PageHost } from './host-page';
import { HostIpc, type IpcBridge } from './ipc';

let deliver: (channel: string, ...args: unknown[]) => void;

/** A main process that says what `deliver` is told. */
function desktop(): IpcBridge {
  const listeners = new Map<string, (...args: unknown[]) => void>();
  const host = {
    boot: { platform: 'linux' },
    on: (channel: string, listener: () => void) => void listeners.set(channel, listener),
  };
  vi.stubGlobal('window', { quenbyHost: host as unknown as PageHost });
  deliver = (channel, ...args) => listeners.get(channel)?.(...args);
  return new HostIpc();
}

function browser(): BrowserIpcBus {
  const bus = new BrowserIpcBus();
  deliver = (channel, ...args) => bus.receive(channel, ...args);
  return bus;
}

beforeEach(() => void vi.stubGlobal('reportError', vi.fn()));
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe.each([
  ['desktop', desktop],
  ['browser', browser],
])('ipcBridge on the %s', (_build, open) => {
  it('tells everybody who listens when a message comes, in order', () => {
    const ipc = open();
    const heard: unknown[] = [];
    const first = () => {
      heard.push('first');
      ipc.removeListener('news', first);
      ipc.on('news', late);
    };
    const late = () => heard.push('late');
    ipc.on('news', first);
    ipc.on('news', () => {
      throw new Error('must not keep the others from it');
    });
    ipc.on('news', (_event, ...args) => heard.push(args));
    deliver('news', 1, 2);
    expect(heard).toEqual(['first', [1, 2]]);
    deliver('news', 3);
    expect(heard.slice(2)).toEqual([[3], 'late']);
  });

  it('ends what was registered, also for one message only', () => {
    const ipc = open();
    const heard = vi.fn();
    ipc.removeAllListeners('news'); // nobody has listened yet
    ipc.once('news', heard).once('news', heard);
    ipc.removeListener('news', heard);
    deliver('news');
    deliver('news');
    expect(heard).toHaveBeenCalledOnce();

    ipc.on('news', heard).on('others', heard);
    ipc.removeAllListeners();
    deliver('news');
    deliver('others');
    expect(heard).toHaveBeenCalledOnce();
  });
});

describe('the main process that a browser lacks', () => {
  it('shows the badge that the page can have', () => {
    const badge: (number | null)[] = [];
    vi.stubGlobal('navigator', {
      setAppBadge: async (count: number) => badge.push(count),
      clearAppBadge: async () => badge.push(null),
    });
    for (const text of ['999+', '', '12', 'none']) browser().send('set-badge-value', text);
    expect(badge).toEqual([999, null, 12, null]);
  });

  it('drops what only a desktop can do, and answers null to what it does not know', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const bus = browser();
    bus.send('update-application-menu', []);
    expect(warn).not.toHaveBeenCalled();
    expect([bus.sendSync('what'), await bus.invoke('what')]).toEqual([null, null]);
    expect(warn.mock.calls).toEqual([
      ["ipcBridge.sendSync('what') has no browser handler; returning null"],
      ["ipcBridge.invoke('what') has no browser handler"],
    ]);
  });
});
