/*
 * Sets up a window for tests of drafts without a browser: jsdom's globals are laid over a page in
 * this process, AppEnv gets the few members that drafts need, and only then are the program's
 * modules loaded. Tasks queued through Actions reach the bed, which records a finished copy of
 * each and plays the engine by writing the outcome into the mail changes, from where the window
 * hears of it. Each test queues or calls something and then looks at the tasks or at the mail.
 */
import { JSDOM } from 'jsdom';
import { vi } from 'vitest';
import type { Message } from '../app/src/flux/models/message';
import type { Task } from '../app/src/flux/tasks/task';
import { mailChangesIn, type MailChanges } from './mail-changes';
import { PageInProcess, removePagePrograms, type PageOptions } from './page-in-process';

/** What the modules of a window expect of the web engine. */
const WEB = [
  ...['document', 'localStorage', 'DOMParser', 'Node', 'Element', 'HTMLElement', 'CustomEvent'],
  ...['InputEvent', 'HTMLInputElement', 'HTMLIFrameElement', 'getComputedStyle', 'NodeFilter'],
  'navigator',
];

/** The tasks that come back from the engine. */
const TASKS = [
  ...(['SyncbackDraftTask', 'SendDraftTask'] as const),
  ...(['DestroyDraftTask', 'SyncbackMetadataTask'] as const),
];

/** Only when the window is there: many look around as they load. */
const load = async () => ({
  ...(await import('../app/src/flux/actions')),
  ...(await import('../app/src/flux/models/contact')),
  ...(await import('../app/src/flux/models/file')),
  ...(await import('../app/src/flux/models/message')),
  ...(await import('../app/src/flux/models/thread')),
  ...(await import('../app/src/flux/stores/draft-editing-session')),
  ...(await import('../app/src/flux/stores/draft-factory')),
  ...(await import('../app/src/flux/stores/draft-store')),
  ...(await import('../app/src/flux/stores/database-store')),
  ...(await import('../app/src/flux/stores/send-actions-store')),
  ...(await import('../app/src/flux/stores/workspace-store')),
  ...(await import('../app/src/flux/tasks/destroy-draft-task')),
  ...(await import('../app/src/flux/tasks/send-draft-task')),
  ...(await import('../app/src/flux/tasks/syncback-draft-task')),
  ...(await import('../app/src/flux/tasks/syncback-metadata-task')),
  ...(await import('../app/src/registries/database-object-registry')),
  ExtensionRegistry: await import('../app/src/registries/extension-registry'),
});

export type DraftModules = Awaited<ReturnType<typeof load>>;

/**
 * A window with two accounts in which drafts are written, and a sync engine that saves them at once
 * and sends nothing.
 */
export class DraftBed {
  /** All that the window has asked of the engine, in order. */
  readonly tasks: Task[] = [];
  /** False: the engine takes tasks and does nothing. */
  isEngineAwake = true;

  private constructor(
    readonly page: PageInProcess,
    readonly mail: MailChanges,
    readonly modules: DraftModules,
  ) {}

  /**
   * Settings given here replace the defaults key by key, so `accounts` takes the place of both
   * accounts instead of adding to them. The window type goes to the page and also decides what
   * `isComposerWindow` answers.
   */
  static async open({ settings, ...options }: PageOptions = {}): Promise<DraftBed> {
    const account = (id: string, emailAddress: string, more = {}) => ({
      id,
      emailAddress,
      name: 'Ann',
      provider: 'imap',
      __cls: 'Account',
      ...more,
    });
    const page = await PageInProcess.open({
      ...options,
      settings: {
        accounts: [
          account('home', 'ann@example.org', { aliases: ['Ann Lee <lee@example.org>'] }),
          account('work', 'ann@work.example', {
            autoaddress: { type: 'bcc', value: 'files@work.example, Boss <boss@work.example>' },
          }),
        ],
        ...settings,
      },
    });
    // The address is needed because jsdom denies localStorage to a page without a proper origin.
    const web = new JSDOM('', { url: 'http://localhost', pretendToBeVisual: true }).window;
    // The argument is evaluated before the stub takes effect, so `quenbyHost` is carried over from
    // the window that was there until now.
    vi.stubGlobal('window', Object.assign(web, { quenbyHost: window.quenbyHost }));
    // Modules also use these names without `window.` in front, which the stub above does not
    // cover.
    for (const name of WEB) vi.stubGlobal(name, web[name]);
    // Runs the callback at once, so work put off to the next frame is done when the call returns.
    // A callback that asks for another frame every time would never come to an end.
    vi.stubGlobal('requestAnimationFrame', (callback: () => void) => callback());
    const { CommandRegistry } = await import('../app/src/registries/command-registry');
    const { windowType } = options;
    Object.assign(AppEnv, {
      commands: new CommandRegistry(),
      keymaps: { getIsAltKeyDown: () => false },
      isComposerWindow: () => windowType === 'composer',
      isVisible: () => true,
      newWindow: vi.fn(),
      close: vi.fn(),
    });
    // Has to come after the globals and AppEnv, which the modules look at while they load.
    const modules = await load();
    for (const name of TASKS) modules.DatabaseObjectRegistry.register(name, () => modules[name]);
    const { installHub } = await import('../app/src/global/hub');
    const DateUtils = await import('../app/src/date-utils');
    const { AccountStore } = await import('../app/src/flux/stores/account-store');
    const { DraftFactory, DraftStore } = modules;
    installHub({ AccountStore, DateUtils, DraftFactory, DraftStore } as never);
    const bed = new DraftBed(page, await mailChangesIn(page), modules);
    // Tasks queued before this are neither recorded nor performed.
    modules.Actions.queueTask.listen(task => bed.perform(task));
    return bed;
  }

  async close(): Promise<void> {
    this.mail.close();
    await this.page.close();
    await removePagePrograms();
  }

  /** A message in the inbox, with its conversation. */
  received(fields: object = {}): Message {
    // The fields replace the defaults, and the thread takes its id, account and subject from the
    // finished message. With `threadId: 'x'` the conversation is `x` too; a second message needs
    // an `id` of its own, or it shares `m` with the first.
    const { Contact, Message, Thread } = this.modules;
    const message = new Message({
      id: 'm',
      threadId: 't',
      accountId: 'home',
      headerMessageId: 'm@example.org',
      subject: 'Lunch',
      body: '<p>At noon?</p>',
      date: new Date(2026, 2, 5, 15, 7),
      draft: false,
      from: [new Contact({ name: 'Ben', email: 'ben@example.org' })],
      to: [new Contact({ name: 'Ann', email: 'ann@example.org' })],
      ...fields,
    });
    const { threadId: id, accountId, subject } = message;
    this.mail.persist(new Thread({ id, accountId, subject }));
    this.mail.persist(message);
    return message;
  }

  /** The tasks of one class, by its name. */
  tasksOf<T extends Task = Task>(name: string): T[] {
    // Compares the exact class name, so subclasses are left out. The type parameter is not checked
    // against the name.
    return this.tasks.filter(task => task.constructor.name === name) as T[];
  }

  /**
   * Works on a copy, so the queued task keeps its own status. The copy is recorded as complete
   * even while the engine is asleep, but then the window never hears of it. Otherwise it is
   * persisted last, when a draft has already been saved or destroyed; metadata is written without
   * waiting and may come later.
   */
  private perform(task: Task) {
    const { SyncbackDraftTask, SyncbackMetadataTask, DestroyDraftTask } = this.modules;
    const own = task.createIdenticalTask();
    Object.assign(own, { id: task.id, status: 'complete' });
    this.tasks.push(own);
    if (!this.isEngineAwake) return;
    if (own instanceof SyncbackDraftTask) this.save(own.draft);
    if (own instanceof DestroyDraftTask) {
      const { Message } = this.modules;
      // Messages that carry nothing but an id are enough to name what goes.
      this.mail.unpersist(...own.messageIds.map(id => new Message({ id: String(id) })));
    }
    if (own instanceof SyncbackMetadataTask) void this.keep(own);
    this.mail.persist(own);
  }

  private save(draft: Message) {
    const { accountId, headerMessageId } = draft;
    this.mail.persist(Object.assign(draft.clone(), { id: `${accountId} ${headerMessageId}` }));
  }

  private async keep(task: InstanceType<DraftModules['SyncbackMetadataTask']>) {
    const { DatabaseStore, Message } = this.modules;
    const message = await DatabaseStore.find(Message, task.modelId);
    // The message may have been destroyed in the meantime, and then there is nothing to attach to.
    if (!message) return;
    // Makes sure that an entry for the plugin exists, which the next line takes for granted when
    // it sets the value.
    message.directlyAttachMetadata(task.pluginId, null);
    message.metadataObjectForPluginId(task.pluginId)!.value = task.value;
    this.mail.persist(message);
  }
}
