/*
 * Sets up the mail rules store in this process, with stubs for what it needs of a browser and two
 * accounts with their folders and labels. The globals are put in place first, then the modules are
 * imported afresh, the hub is installed and the categories are saved. Tests then set rules,
 * announce mail and close the bed.
 */
import { JSDOM } from 'jsdom';
import { vi } from 'vitest';
import type { Model } from '../app/src/flux/models/model';
import type { MailRule } from '../app/src/mail-rules/mail-rule';
import { mailChangesIn } from './mail-changes';
import { PageInProcess, eventually } from './page-in-process';
import { ThreadedWorker } from './threaded-worker';

/**
 * The store of the mail rules with what is around it, for "ann" with folders and "gmail" with
 * labels. Each folder and label is named and found by its account and its path: "ann-inbox".
 */
export type RulesBed = Awaited<ReturnType<typeof openRulesBed>>;

export async function openRulesBed({ windowType = 'default', saved = {} } = {}) {
  // Stores are single instances within their module. Forgetting the loaded modules gives each bed
  // its own, which is also why they are imported dynamically further down.
  vi.resetModules();
  const account = (id: string, provider: string) => ({
    id,
    provider,
    emailAddress: `${id}@example.org`,
    settings: {},
    __cls: 'Account',
  });
  const page = await PageInProcess.open({
    windowType,
    settings: { accounts: [account('ann', 'imap'), account('gmail', 'gmail')] },
  });
  // jsdom refuses localStorage to a document without a proper origin, hence the address.
  const { localStorage } = new JSDOM('', { url: 'https://quenby.example' }).window;
  for (const [key, value] of Object.entries(saved)) localStorage.setItem(key, value as string);
  vi.stubGlobal('localStorage', localStorage);
  vi.stubGlobal('Worker', ThreadedWorker);
  const windowEvents = new EventTarget();
  // The methods are bound because an EventTarget's functions fail when called on another object,
  // here the window.
  Object.assign(window, {
    addEventListener: windowEvents.addEventListener.bind(windowEvents),
    dispatchEvent: windowEvents.dispatchEvent.bind(windowEvents),
  });

  const mail = await mailChangesIn(page);
  const { installHub } = await import('../app/src/global/hub');
  const { Actions } = await import('../app/src/flux/actions');
  const { AccountStore } = await import('../app/src/flux/stores/account-store');
  const { CategoryStore } = await import('../app/src/flux/stores/category-store');
  const { DatabaseChangeRecord } = await import('../app/src/flux/stores/database-change-record');
  const { DatabaseStore } = await import('../app/src/flux/stores/database-store');
  const { MailRulesStore } = await import('../app/src/flux/stores/mail-rules-store');
  const { MailRulesProcessor } = await import('../app/src/mail-rules/mail-rules-processor');
  const { Contact } = await import('../app/src/flux/models/contact');
  const { Folder } = await import('../app/src/flux/models/folder');
  const { Label } = await import('../app/src/flux/models/label');
  const { Message } = await import('../app/src/flux/models/message');
  const { Thread } = await import('../app/src/flux/models/thread');
  installHub({
    AccountStore,
    MailRulesStore,
    // These do nothing, so that no synchronisation starts beside the rules.
    startMailRulesRemoteSync() {},
    startSieveRulesSync() {},
    startSettingsSync: async () => {},
    IdentityStore: { listen() {} },
  } as never);

  // The role is the path unless given: ('ann', 'inbox') becomes 'ann-inbox' with the role 'inbox'.
  // 'Bills' is passed an empty role, as an ordinary folder or label.
  const category = (accountId: string, path: string, role = path) => ({
    id: `${accountId}-${path}`,
    accountId,
    path,
    role,
  });
  mail.persist(
    ...['inbox', 'trash'].map(path => new Folder(category('ann', path))),
    new Folder(category('ann', 'Bills', '')),
    new Folder(category('gmail', 'trash')),
  );
  mail.persist(
    ...['inbox', 'sent'].map(path => new Label(category('gmail', path))),
    ...['Bills', 'Club'].map(path => new Label(category('gmail', path, ''))),
  );
  // Eight are saved: three folders for "ann", one for "gmail" and four labels. Rules that name a
  // folder need the store to know it before the bed is handed out.
  await eventually(() => {
    if (CategoryStore.categories().length < 8) throw new Error('Folders are not known yet');
  });

  return {
    Actions,
    MailRulesProcessor,
    MailRulesStore,
    Contact,
    Folder,
    Label,
    Message,
    Thread,
    page,
    mail,
    /** The rules of "ann" become these, each by its name. */
    setRules(...rules: Partial<MailRule>[]) {
      // Values in a rule override these defaults, and its id is its name unless it brings one.
      const basis = { conditionMode: 'all', conditions: [], disabled: false, accountId: 'ann' };
      MailRulesStore._replaceRulesForAccount(
        'ann',
        rules.map(rule => ({ ...basis, id: rule.name, ...rule }) as MailRule),
      );
    },
    /** As the sync engine tells of mail that has just been fetched. */
    arrive(...messages: Model[]) {
      // Only announces the change to the listeners of the database store; nothing is written here.
      const modelJSONs = messages.map(message => ({ ...message.toJSON(), fullSyncComplete: true }));
      DatabaseStore.trigger(
        DatabaseChangeRecord.fromDelta({ type: 'persist', modelClass: 'Message', modelJSONs }),
      );
    },
    async close() {
      mail.close();
      await page.close();
    },
  };
}
