import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { ChromiumPage } from '../../../host/chromium-page';
import type { HostWindow } from '../../../host/contract';
import { startDisplay, type TestDisplay } from '../../../testing/display';
import { startSessionBus, type SessionBus } from '../../../testing/session-bus';
import { startTestHost, type TestHost } from '../../../testing/test-host';
import { loadedPageOf } from '../../../testing/window-page';
import type { Application } from './application';
import { bootFacts } from './boot-facts';
import { ConfigPersistenceManager } from './config-persistence-manager';
import { CredentialStore } from './credential-store';
import { LanguageFiles } from './language-files';
import { offerMenu } from './menu-for-pages';
import { answerPageRequests } from './page-requests';

/** What the windows' pages run: the client's own modules, on top of nothing. */
const PAGE = `
  import { Config } from './config/config';
  import { HostConfigPersistence } from './config/host-config-persistence';
  import { KeyManager } from './key-manager';
  import { appBridge, dialogBridge, windowBridge } from './platform';
  import { Account } from './flux/models/account';
  const config = new Config(new HostConfigPersistence(), console.error);
  config.load();
  Object.assign(window, { config, KeyManager, Account, appBridge, dialogBridge, windowBridge });
`;
const resourcePath = fileURLToPath(new URL('../..', import.meta.url));

let display: TestDisplay;
let bus: SessionBus;
let test: TestHost;
let configDirPath: string;
let config: ConfigPersistenceManager;
let windows: HostWindow[];
let one: ChromiumPage;
let other: ChromiumPage;
const chosen = vi.fn();

beforeAll(async () => {
  [display, bus] = await Promise.all([startDisplay(), startSessionBus()]);
  Object.assign(process.env, bus.env);
  configDirPath = await mkdtemp(join(tmpdir(), 'quenby-config-'));
  const languages = new LanguageFiles(resourcePath);
  test = await startTestHost(display.name, {
    bootFacts: () => ({ ...bootFacts({ config, languages }) }),
  });
  const { host } = test;
  config = new ConfigPersistenceManager({
    configDirPath,
    resourcePath,
    dialogs: host.dialogs,
    quit: () => host.quit(),
  });
  await config.load();
  answerPageRequests(host, {
    config,
    credentials: new CredentialStore(config, host.secrets),
    openUrl: () => {},
    relaunch: () => {},
  });
  const menu = [
    { label: 'File', submenu: [{ label: 'New' }] },
    { label: 'Help', click: chosen },
  ];
  offerMenu({ host, applicationMenu: { menu } } as unknown as Application);
  const page = await build({
    stdin: { contents: PAGE, resolveDir: fileURLToPath(new URL('..', import.meta.url)) },
    bundle: true,
    format: 'iife',
    write: false,
  });
  windows = ['one', 'other'].map(windowKey =>
    host.createWindow({ width: 500, height: 300, windowKey, loadSettings: {} }),
  );
  [one, other] = (await Promise.all(windows.map(loadedPageOf))) as [ChromiumPage, ChromiumPage];
  for (const window of [one, other]) await window.evaluate(page.outputFiles[0]!.text);
});
afterAll(async () => {
  await test?.stop();
  await Promise.all([display?.stop(), bus?.stop(), rm(configDirPath, { recursive: true })]);
});

it('lets every window follow a change in one of them', async () => {
  await other.evaluate(`void config.observe('core.theme', theme => (window.theme = theme))`);
  expect(await one.evaluate(`config.set('core.theme', 'ui-dark'), config.get('core.theme')`)).toBe(
    'ui-dark',
  );
  await vi.waitFor(async () => expect(await other.evaluate('theme')).toBe('ui-dark'));
  expect(JSON.parse(await readFile(config.configFilePath, 'utf8'))['*'].core.theme).toBe('ui-dark');
});

it('keeps a window that has missed a change from undoing it', async () => {
  await one.evaluate(`config.set('my-package', { size: 'huge' })`);
  await vi.waitUntil(() => other.evaluate(`config.get('my-package')`));
  // It hears nothing while it is busy, and then cleans up what it believes to be the settings.
  const late = other.evaluate(`{
    const end = Date.now() + 600;
    while (Date.now() < end);
    config.setSchema('my-package.size', { type: 'string', enum: ['small'], default: 'small' });
    [config.get('my-package.size'), config.get('accounts')];
  }`);
  await one.evaluate(`config.set('accounts', ['mine'])`);
  expect(await late).toEqual(['small', ['mine']]);
  expect(config.settings).toMatchObject({ accounts: ['mine'], 'my-package': {} });
});

it('keeps passwords in the keyring’s care, for all windows', async () => {
  const stored = await one.evaluate(`(async () => {
    const account = new Account({ emailAddress: 'a@b.c', settings: { imap_host: 'h', imap_password: 'hunter2' } });
    const copy = await KeyManager.extractAndStoreAccountSecrets(account);
    return [account.settings, copy.settings];
  })()`);
  expect(stored).toEqual([{ imap_host: 'h', imap_password: 'hunter2' }, { imap_host: 'h' }]);
  const settings = await other.evaluate(`(async () => {
    const account = new Account({ emailAddress: 'a@b.c', settings: { smtp_password: 'old' } });
    return (await KeyManager.insertAccountSecrets(account)).settings;
  })()`);
  expect(settings).toEqual({ imap_password: 'hunter2' });
  expect(await readFile(config.configFilePath, 'utf8')).not.toContain('hunter2');
});

it('asks again when the keyring stayed locked, so that nothing typed is lost', async () => {
  vi.spyOn(test.host.secrets, 'encrypt').mockRejectedValueOnce(new Error('Unlock it to go on.'));
  const asked = await one.evaluate(`(async () => {
    const questions = [];
    dialogBridge.showMessageBox = async ({ message, buttons }) => {
      questions.push(message);
      return { response: buttons.indexOf('Try Again') };
    };
    await KeyManager.replacePassword('a@b.c-smtp', 'new');
    return [questions, await KeyManager.getPassword('a@b.c-smtp')];
  })()`);
  expect(asked).toEqual([['Unlock it to go on.'], 'new']);
});

it('lets a page control its window, and knows at once what has been asked for', async () => {
  windows[0]!.show();
  expect(await one.evaluate(`windowBridge.setFullScreen(true), windowBridge.isFullScreen()`)).toBe(
    true,
  );
  await vi.waitFor(() => expect(windows[0]!.state.isFullScreen).toBe(true));
});

it('does what is chosen in the menu that a page shows', async () => {
  // The window may still be growing to the full screen, which closes its menu.
  await vi.waitFor(async () => {
    await one.evaluate(`appBridge.popupApplicationMenu()`);
    await one.evaluate(`{
      const rows = document.querySelector('quenby-context-menu').shadowRoot.querySelectorAll('.row');
      const help = [...rows].find(row => row.textContent === 'Help');
      help.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
    }`);
  });
  await vi.waitFor(() => expect(chosen).toHaveBeenCalledOnce());
});
