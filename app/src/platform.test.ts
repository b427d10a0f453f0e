import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { safeShell } from './platform/safe-shell';
import { resolveAssetURL } from './platform/asset-urls';

type Platform = typeof import('./platform');

/** The bridges as a page of that build gets them. */
async function loadIn(build: 'desktop' | 'browser'): Promise<Platform> {
  const host = { boot: { platform: 'linux', paths: { temp: '/tmp/x' } } };
  vi.stubGlobal('process', {}); // a web page has none, or an empty stand-in
  vi.stubGlobal('window', build === 'desktop' ? { quenbyHost: host } : {});
  vi.resetModules();
  return import('./platform');
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('the platform', () => {
  it.each([
    ['desktop', 'linux'],
    ['browser', 'browser'],
  ] as const)('of the %s build is called %j', async (build, name) => {
    expect((await loadIn(build)).getPlatform()).toBe(name);
  });

  it('names what a browser cannot do', async () => {
    const { appBridge, windowBridge, shellBridge } = await loadIn('browser');
    expect(() => appBridge.getPath('temp')).toThrow('getPath does not exist in the browser');
    expect(windowBridge.isMaximized()).toBe(false);
    expect(await shellBridge.openPath('/x')).toContain('not supported in the web app');
  });

  it('hands links and the start at login over to the main process', async () => {
    const { appBridge } = await loadIn('desktop');
    const ours = new Set<unknown>();
    let startsAtLogin: unknown = false;
    const answers: Record<string, (scheme?: string) => unknown> = {
      'default-client:is-registered': scheme => ours.has(scheme),
      'default-client:register': scheme => Boolean(ours.add(scheme)),
      'default-client:reset': scheme => void ours.delete(scheme),
      'launch-at-login:is-on': () => startsAtLogin,
    };
    Object.assign(window.quenbyHost!, {
      invoke: async (channel: string, scheme?: string) => answers[channel]!(scheme),
      send: (_channel: 'launch-at-login:turn', on: boolean) => (startsAtLogin = on),
    });
    expect(await appBridge.setAsDefaultProtocolClient('mailto')).toBe(true);
    expect(await appBridge.isDefaultProtocolClient('mailto')).toBe(true);
    await appBridge.removeAsDefaultProtocolClient('mailto');
    expect(await appBridge.isDefaultProtocolClient('mailto')).toBe(false);
    appBridge.setLoginItemSettings({ openAtLogin: true });
    expect(await appBridge.getLoginItemSettings()).toEqual({ openAtLogin: true });
  });
});

describe('a message box in a browser', () => {
  const pressed = { alert: vi.fn(), confirm: vi.fn() };
  beforeEach(() => {
    for (const [name, box] of Object.entries(pressed)) vi.stubGlobal(name, box);
  });

  it.each([
    [{ buttons: ['OK', 'Cancel'] }, true, 0],
    [{ buttons: ['OK', 'Cancel'] }, false, 1],
    [{ buttons: ['a', 'b', 'c'], defaultId: 1, cancelId: 2 }, true, 1],
    [{ buttons: ['a', 'b', 'c'], defaultId: 1, cancelId: 2 }, false, 2],
    [{ buttons: ['OK'] }, false, 0],
  ])('with %j gives for %j button %i', async (options, isConfirmed, response) => {
    const { browserMessageBoxSync } = await loadIn('browser');
    pressed.confirm.mockReturnValue(isConfirmed);
    expect(browserMessageBoxSync({ message: 'Sure?', detail: 'Really?', ...options })).toBe(
      response,
    );
    const box = options.buttons.length > 1 ? pressed.confirm : pressed.alert;
    expect(box).toHaveBeenLastCalledWith('Sure?\n\nReally?');
  });

  it.each([
    ['could not offer all answers', ['This occurrence only', 'All occurrences', 'Cancel']],
    ['would take the next blank of a text for an answer', ['Send Anyway', 'Cancel']],
  ])('is one of ours where the browser’s %s', async (_fault, buttons) => {
    const answer = { response: 1, checkboxChecked: false };
    vi.doMock('./platform/message-box', () => ({ showMessageBox: async () => answer }));
    const { dialogBridge } = await loadIn('browser');
    expect(await dialogBridge.showMessageBox({ message: 'Sure?', buttons, cancelId: 1 })).toBe(
      answer,
    );
    vi.doUnmock('./platform/message-box');
  });
});

it.each([
  ['quenby://composer-templates/assets/x.png', '/packages/composer-templates/assets/x.png'],
  ['pellamy://x/assets/a.png', '/packages/x/assets/a.png'],
  ['https://example.com/quenby://x', 'https://example.com/quenby://x'],
])('finds the asset %s', (url, address) => expect(resolveAssetURL(url)).toBe(address));

describe('safeShell', () => {
  it('tells who wanted to open an address when nobody else does', async () => {
    const failure = Object.assign(new Error('No browser'), { stack: undefined });
    const shell = safeShell({
      openExternal: () => Promise.reject(failure),
      openPath: async () => '',
    });
    await expect(shell.openExternal('https://example.com')).rejects.toBe(failure);
    expect(failure.stack).toMatch(/^Error: No browser\n(.|\n)*platform\.test/);
  });

  it('writes down which file could not be opened, and goes on', async () => {
    const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
    const shell = safeShell({ openExternal: async () => {}, openPath: async () => 'no program' });
    expect(await shell.openPath('/a.xyz')).toBe('no program');
    expect(logged).toHaveBeenCalledWith('could not open "/a.xyz": no program');
  });
});
