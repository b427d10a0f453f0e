import { readFileSync } from 'node:fs';
import { JSDOM } from 'jsdom';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { startMailServer, type MailServer } from '../../../testing/mail-server';
import { mailChangesIn, type MailChanges } from '../../../testing/mail-changes';
import { PageInProcess, eventually, removePagePrograms } from '../../../testing/page-in-process';
import { adoptStrip, fetchScripts, publishQuenbyScript } from '../browser/managesieve/operations';
import { ManageSieveSession } from '../browser/managesieve/session';
import type { MailRule } from '../mail-rules/mail-rule';

const trusted = vi.hoisted((): Buffer[] => []);
// A program is told whom to trust when it starts, and this one runs already.
vi.mock('node:tls', async importOriginal => {
  const tls = await importOriginal<typeof import('node:tls')>();
  return { ...tls, connect: (options: object) => tls.connect({ ...options, ca: trusted }) };
});

let server: MailServer;
let localStorage: Storage;
let page: PageInProcess;
let mail: MailChanges;
let publishRules: typeof import('./publish-rules').publishRules;
let sieve: typeof import('./publish-status');

beforeAll(async () => {
  server = await startMailServer();
  trusted.push(readFileSync(server.certificateFile));
});
afterAll(async () => {
  await server.stop();
  await removePagePrograms();
});
beforeEach(() => {
  localStorage = new JSDOM('', { url: 'http://localhost' }).window.localStorage;
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  return start();
});
afterEach(end);

async function start(host = server.imap.host) {
  vi.resetModules();
  const settings = { imap_host: host };
  page = await PageInProcess.open({
    settings: {
      accounts: [{ __cls: 'Account', id: 'ann', emailAddress: 'ann@example.org', settings }],
    },
    secrets: { 'ann@example.org-imap': 'ann-secret' },
  });
  vi.stubGlobal('localStorage', localStorage);
  page.answer('managesieve:fetch-scripts', fetchScripts);
  page.answer('managesieve:publish', publishQuenbyScript);
  page.answer('managesieve:adopt-strip', adoptStrip);
  mail = await mailChangesIn(page);
  ({ publishRules } = await import('./publish-rules'));
  sieve = await import('./publish-status');
  const { Folder } = await import('../flux/models/folder');
  mail.persist(
    new Folder({ id: 'bin', accountId: 'ann', path: 'Trash', role: 'trash' }),
    new Folder({ id: 'works', accountId: 'ann', path: 'Stra&AN8-e', role: '' }),
  );
  const { CategoryStore } = await import('../flux/stores/category-store');
  await eventually(() => expect(CategoryStore.categories('ann')).toHaveLength(2));
}

async function end() {
  mail.close();
  await page.close();
}

async function restart(host?: string) {
  await end();
  await start(host);
}

const rule = (id: string, value: string, templateKey = 'subject'): MailRule => ({
  id,
  name: id,
  accountId: 'ann',
  conditionMode: 'all',
  conditions: [{ templateKey, comparatorKey: 'contains', value }],
  actions: [{ templateKey: 'moveToTrash' }],
  disabled: false,
});
const rules = [rule('sale', 'sale'), rule('pictures', '.png', 'anyAttachmentName')];

/** Somebody else at the same server. */
async function elsewhere(change: (session: ManageSieveSession) => Promise<unknown>) {
  const session = new ManageSieveSession(server.imap.host);
  await session.open('ann@example.org', 'ann-secret');
  await change(session);
  session.close();
}
const scriptOnServer = async () => {
  const login = { host: server.imap.host, username: 'ann@example.org', password: 'ann-secret' };
  return (await fetchScripts(login)).scripts.find(({ name }) => name === 'quenby')?.body;
};

it('tells which rules the server carries out, also before it is asked after a start', async () => {
  expect(await publishRules('ann', rules)).toBe(false);
  expect(sieve.sieveStatusForAccount('ann')).toEqual({
    serverRuleIds: new Set(['sale']),
    localReasons: new Map([['pictures', '"anyAttachmentName" cannot run on the server']]),
    lastError: null,
    published: true,
  });
  await restart();
  expect(['sale', 'pictures'].map(sieve.isServerOwnedRule)).toEqual([true, false]);
  await restart('mail.example.com');
  expect(sieve.isServerOwnedRule('sale')).toBe(false);
});

it('publishes again what is gone, but leaves the rules of another computer until ours change', async () => {
  await publishRules('ann', rules);
  const ours = await scriptOnServer();
  await elsewhere(async session => {
    await session.putScript('other', 'keep;');
    await session.setActive('other');
  });
  await restart();
  await publishRules('ann', rules);
  await elsewhere(async session =>
    expect(await session.getScript('other')).toContain('include :personal "quenby"'),
  );

  await elsewhere(session => session.putScript('quenby', '# Of the other computer'));
  await restart();
  expect(sieve.isServerOwnedRule('sale')).toBe(true);
  await publishRules('ann', rules);
  expect(sieve.isServerOwnedRule('sale')).toBe(false);
  expect(sieve.sieveStatusForAccount('ann')!.localReasons.get('sale')).toBe(
    'the mail server has the rules of another computer',
  );
  expect(await scriptOnServer()).toBe('# Of the other computer');

  await publishRules('ann', [rule('sale', 'SALE')]);
  expect(sieve.isServerOwnedRule('sale')).toBe(true);
  expect(await scriptOnServer()).toBe(ours!.replace('"sale"', '"SALE"'));

  // The webmail has written its script anew, and the server refuses to take ours back.
  await elsewhere(session => session.putScript('other', 'keep;'));
  await restart();
  page.answer('managesieve:publish', () => Promise.reject(new Error('Server refused: NO')));
  expect(sieve.isServerOwnedRule('sale')).toBe(true);
  await publishRules('ann', [rule('sale', 'SALE')]);
  expect(sieve.isServerOwnedRule('sale')).toBe(false);
});

it('leaves the place on the server to whoever shares the mailbox and had it first', async () => {
  const withRules = { runsQuenbyScript: true, quenbyScript: 'keep;', activeScript: 'keep;' };
  const rest = { capabilities: 'fileinto', inactiveScripts: [] };
  let state: object = { ...withRules, ...rest, rulesOf: 'ben@example.org' };
  const publish = vi.fn();
  vi.doMock('./filter-server', () => ({
    filterServerFor: async () => ({ state: async () => state, publish }),
  }));
  const restartInBrowser = async () => {
    await restart();
    const { AccountStore } = await import('../flux/stores/account-store');
    // The service tells no browser which server it is.
    delete AccountStore.accounts()[0]!.settings.imap_host;
  };
  await restartInBrowser();
  // Also with a change of ours, and when all of them are gone.
  for (const value of ['sale', 'SALE']) {
    await publishRules('ann', [rule('sale', value)]);
    expect([...sieve.sieveStatusForAccount('ann')!.localReasons]).toEqual([
      ['sale', 'the mail server has the rules of ben@example.org'],
    ]);
  }
  await publishRules('ann', []);
  expect(publish).not.toHaveBeenCalled();

  state = { ...rest, runsQuenbyScript: false, activeScript: '' };
  await publishRules('ann', rules);
  expect(publish).toHaveBeenCalledOnce();
  expect(sieve.isServerOwnedRule('sale')).toBe(true);

  state = { ...withRules, ...rest, rulesOf: 'ben@example.org' };
  await restartInBrowser();
  await publishRules('ann', rules);
  expect(sieve.isServerOwnedRule('sale')).toBe(false);
  vi.doUnmock('./filter-server');
});

it('publishes all others when the server refuses a rule', async () => {
  const forward = (id: string, value: string) => ({
    ...rule(id, id),
    actions: [{ templateKey: 'forward', value }],
  });
  const withFaults = [
    forward('accent', 'é@example.com'),
    rules[0]!,
    forward('dots', 'ben@example..com'),
  ];
  await publishRules('ann', withFaults);
  const { serverRuleIds, localReasons, published } = sieve.sieveStatusForAccount('ann')!;
  expect([published, [...serverRuleIds]]).toEqual([true, ['sale']]);
  expect([...localReasons]).toEqual(
    ['accent', 'dots'].map(id => [id, 'the mail server refuses it']),
  );
  expect(await scriptOnServer()).toContain('rule:[sale]');
});

it('asks the server again before it leaves new mail to it, but not for each message', async () => {
  const { installHub } = await import('../global/hub');
  const { MailRulesStore } = await import('../flux/stores/mail-rules-store');
  const { MailRulesProcessor } = await import('../mail-rules/mail-rules-processor');
  const { Message } = await import('../flux/models/message');
  const { startSieveRulesSync } = await import('./rules-sync');
  installHub({ MailRulesStore } as never);
  window.addEventListener = () => {};
  MailRulesStore._replaceRulesForAccount('ann', rules);
  await publishRules('ann', rules);
  startSieveRulesSync();
  const ask = vi.fn(fetchScripts);
  page.answer('managesieve:fetch-scripts', ask);
  const arrive = () =>
    MailRulesProcessor.processMessages([new Message({ accountId: 'ann', subject: 'Lunch' })]);
  await arrive();
  await elsewhere(session => session.putScript('quenby', '# Of the other computer'));
  await arrive();
  expect(ask).toHaveBeenCalledOnce();

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 60_000 });
  await arrive();
  vi.useRealTimers();
  expect(sieve.isServerOwnedRule('sale')).toBe(false);
});

it('goes on where it was when the server is out of reach, and does not repeat a wrong password', async () => {
  await publishRules('ann', rules);
  await restart();
  server.imap.network.offline = true;
  expect(await publishRules('ann', [])).toBe(true);
  expect(sieve.isServerOwnedRule('sale')).toBe(true);
  server.imap.network.offline = false;
  page.secrets['ann@example.org-imap'] = 'old';
  expect(await publishRules('ann', [])).toBe(false);
  // Nor one that was refused for mail.
  const { AccountStore } = await import('../flux/stores/account-store');
  const [account] = AccountStore.accounts();
  const ask = vi.fn(fetchScripts);
  page.answer('managesieve:fetch-scripts', ask);
  account!.syncState = 'invalid';
  expect(await publishRules('ann', [])).toBe(true);
  expect(ask).not.toHaveBeenCalled();
  account!.syncState = 'ok';
  page.secrets['ann@example.org-imap'] = 'ann-secret';
  expect(await publishRules('ann', [])).toBe(false);
  expect(sieve.isServerOwnedRule('sale')).toBe(false);
  expect(await scriptOnServer()).not.toContain('sale');
});

it('ends the rules of an account that is removed, and of nobody else', async () => {
  const { AccountStore } = await import('../flux/stores/account-store');
  const [account] = AccountStore.accounts();
  const remove = async () => {
    const { Actions } = await import('../flux/actions');
    page.sent.length = 0;
    Object.assign(AppEnv, { drovanBridge: { resetCacheForAccount: () => Promise.resolve() } });
    Actions.removeAccount('ann');
    const commands = () => page.sent.filter(([channel]) => channel === 'command');
    await eventually(() => expect(commands()).toEqual([['command', 'application:reset-database']]));
  };
  const addAgain = () =>
    AccountStore.addAccount(
      Object.assign(account!.clone(), {
        provider: 'imap',
        settings: { imap_host: server.imap.host, imap_password: 'ann-secret' },
      }),
    );
  await elsewhere(async session => {
    await session.putScript('other', 'keep;');
    await session.setActive('other');
  });
  await publishRules('ann', rules);
  expect(await scriptOnServer()).toContain('sale');
  await remove();
  const emptied = (await scriptOnServer())!;
  expect(emptied).not.toContain('sale');
  await elsewhere(async session => expect(await session.getScript('other')).toContain('keep;'));

  await addAgain();
  expect(sieve.isServerOwnedRule('sale')).toBe(false);
  await publishRules('ann', rules);
  expect(await scriptOnServer()).toContain('sale');
  // Where the account is still there, its rules are wanted as before.
  await elsewhere(session => session.putScript('quenby', emptied));
  await restart();
  expect(sieve.takeLapse('ann')).toBe(false);
  await publishRules('ann', rules);
  expect(await scriptOnServer()).toContain('sale');
  expect(sieve.takeLapse('ann')).toBe(true);
  await elsewhere(session => session.putScript('quenby', '# Of the other computer'));
  await remove();
  expect(await scriptOnServer()).toBe('# Of the other computer');
});

it('leaves the rules of a mailbox at the hosted service to the other computers', async () => {
  const { KESTOVA_PRESET } = await import('../config/service-addresses');
  const { AccountStore } = await import('../flux/stores/account-store');
  const { notePlaceOfRules } = await import('./published-script');
  const { withdrawRules } = await import('./withdraw-rules');
  await publishRules('ann', rules);
  notePlaceOfRules('ann', KESTOVA_PRESET);
  const ask = vi.fn(fetchScripts);
  page.answer('managesieve:fetch-scripts', ask);
  const settings = { imap_host: KESTOVA_PRESET, imap_password: 'ann-secret' };
  await withdrawRules(Object.assign(AccountStore.accounts()[0]!.clone(), { settings }));
  expect(ask).not.toHaveBeenCalled();
  expect(await scriptOnServer()).toContain('sale');
});

it('takes over the filters of a webmail, but leaves those that would not run as ours', async () => {
  const filter = (id: string, definition: object) => {
    const Conditions = [{ Field: 'Subject', Type: 'Contains', Value: id }];
    const move = { ActionType: 'MoveTo', ActionValue: 'Straße' };
    const json = JSON.stringify({ Name: id, Conditions, ...move, ...definition });
    const header = Buffer.from(json).toString('base64');
    return `/*\nBEGIN:FILTER:${id}\nBEGIN:HEADER\n${header}\nEND:HEADER\n*/\nkeep;\n/* END:FILTER */\n`;
  };
  const stays = [
    filter('early', {}),
    filter('away', { ActionValue: 'Gone' }),
    filter('odd', { ActionType: 'Reject' }),
    filter('off', { Enabled: false }),
  ].join('');
  await elsewhere(async session => {
    await session.putScript('webmail', stays + filter('works', {}));
    await session.setActive('webmail');
  });
  const { importServerRules } = await import('./import-server-rules');
  const { MailRulesStore } = await import('../flux/stores/mail-rules-store');
  MailRulesStore._replaceRulesForAccount('ann', rules);

  expect(await importServerRules('ann')).toEqual({
    imported: 1,
    notPublished: 1,
    skipped: [
      { name: 'early', reason: 'a filter after it has to stay' },
      { name: 'away', reason: 'its folder "Gone" isn\'t synced yet' },
      { name: 'odd', reason: 'it uses an action Quenby cannot represent yet' },
    ],
  });
  const [imported, ...others] = MailRulesStore.rulesForAccountId('ann');
  expect(others).toEqual(rules);
  expect(imported).toMatchObject({ name: 'works', actions: [{ value: 'works' }] });
  expect(await scriptOnServer()).toContain('"Straße";');
  await elsewhere(async session => {
    const left = await session.getScript('webmail');
    expect(left).toContain(stays);
    expect(left).not.toContain('FILTER:works');
  });
});
