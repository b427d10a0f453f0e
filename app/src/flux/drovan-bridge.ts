import type { DrovanProcess } from '../drovan-process';
import { localized } from '../intl';
import { KeyManager } from '../key-manager';
import { appBridge } from '../platform/app-bridge';
import { tellApplication } from '../platform/application-requests';
import { askHost, type EngineLineName } from '../platform/host-requests';
import { ipcBridge } from '../platform/ipc';
import { shellBridge } from '../platform/shell-bridge';
import { DatabaseObjectRegistry } from '../registries/database-object-registry';
import { Actions } from './actions';
import { deltaIn } from './drovan/engine-lines';
import { WAITS_FOR_ENGINE, type DraftSave } from './drovan/stored-draft-saves';
import { SyncEngines } from './drovan/sync-engines';
import { Account } from './models/account';
import type { Category } from './models/category';
import type { ClientMessage, Delta } from './models/engine-protocol';
import type { Message } from './models/message';
import type { ProcessState } from './models/obstacles';
import { convertToModel, type ModelJSON } from './models/utils/model-json';
import { AccountStore } from './stores/account-store';
import { DatabaseChangeRecord } from './stores/database-change-record';
import { DatabaseStore } from './stores/database-store';
import { IdentityStore } from './stores/identity-store';
import { OnlineStatusStore } from './stores/online-status-store';
import { TaskQueue } from './stores/task-queue';
import { EventRSVPTask } from './tasks/event-rsvp-task';
import { MeetingChangeTask } from './tasks/meeting-change-task';
import { Task } from './tasks/task';

export { relaunchDelayMs } from './drovan/crash-tracker';
export { FORCE_RELAUNCH_MIN_INTERVAL_MS } from './drovan/sync-engines';

const LOG_TAIL_BYTES = 3000;
const VERBOSE_PERIOD_MS = 30 * 60 * 1000;
/** For what the engines have said last to get to the other windows. */
const UNLOAD_WAIT_MS = 400;
const UNLOAD_WAIT_INTERVAL_MS = 2000;

/**
 * Connects the window with the sync engines. The main window runs them, hands them what the person
 * does, and passes on what they say. The other windows only hear of the changes.
 */
export class DrovanBridge {
  private readonly engines = new SyncEngines(
    (lines, { run, number }, engine) => {
      for (const [index, line] of lines.entries()) {
        reportingErrors(() => this.receive(line, { run, number: number + index }, engine));
      }
    },
    save => this.tellOfWaitingDraft(save),
    () => Actions.readMailAgain(),
  );
  private lastUnloadWait = -Infinity;

  constructor() {
    if (!AppEnv.isMainWindow() || AppEnv.inSpecMode()) {
      ipcBridge.on('drovan-bridge-message', (_event, line: string) =>
        DatabaseStore.trigger(DatabaseChangeRecord.fromDelta(JSON.parse(line))),
      );
      return;
    }
    Actions.queueTask.listen(task => this.queueTask(task));
    Actions.queueTasks.listen(tasks => tasks?.forEach(task => this.queueTask(task)));
    Actions.cancelTask.listen(taskOrId => this.cancelTask(taskOrId));
    Actions.fetchBodies.listen(messages => this.tellOfMessages('need-bodies', messages));
    Actions.fetchFilesOf.listen((messages, clickedId) =>
      this.tellOfMessages('need-files', messages, { clickedId }),
    );
    Actions.lookAtFolders.listen(folders => this.lookAt(folders));
    Actions.mailRulesHaveRun.listen(messages => this.tellOfMessages('rules-have-run', messages));
    Actions.awaitNews.listen(() => this.engines.repeatNews());
    AccountStore.listen(this.engines.ensure);
    IdentityStore.listen(() => this.engines.followIdentity());
    // An engine looks at calendars and contacts together.
    for (const wish of ['run-calendar-sync', 'run-contact-sync']) {
      ipcBridge.on(wish, () => this.sendToAll({ type: 'sync-calendar' }));
    }
    AppEnv.onBeforeUnload(done => this.mayUnload(done));
    AppEnv.onReadyToUnload(() => this.engines.stopAll());
    setTimeout(this.engines.ensure, 0);
  }

  /** By account. Empty in all windows but the main one. */
  clients(): ReadonlyMap<string, DrovanProcess> {
    return this.engines.clients;
  }

  /** Starts the engines that are missing, and stops those whose account has gone. */
  ensureClients(): void {
    this.engines.ensure();
  }

  /** For an account whose engine has given up. False when the last time was only a moment ago. */
  forceRelaunchClient(account: Account): Promise<boolean> {
    return this.engines.forceRelaunch(account);
  }

  /** Has every engine look for new mail now. */
  sendSyncMailNow(): void {
    console.warn('Sending `wake` to all drovan workers...');
    this.sendToAll({ type: 'wake-workers' });
  }

  /** Whether no engine has taken in what was written last. Also a window that has closed may have left it. */
  hasUnsavedDrafts(): boolean {
    return this.engines.hasUnsavedDrafts();
  }

  /** The tasks that were queued a moment ago, and that the database does not have yet. */
  unansweredTasks(): Task[] {
    return this.engines.unansweredTasks().map(json => convertToModel(json as ModelJSON) as Task);
  }

  sendMessageToAccount(accountId: string, message: ClientMessage): void {
    if (this.engines.send(accountId, message)) return;
    const address = AccountStore.accountForId(accountId)?.emailAddress ?? accountId;
    void AppEnv.showErrorDialog({
      title: localized('Quenby is unable to sync %@', address),
      message: localized(
        'In order to perform actions on this mailbox, you need to resolve the sync issue. Visit Preferences > Accounts for more information.',
      ),
    });
  }

  /** Has the account's mail fetched anew. A silent reset only tells of its failure. */
  async resetCacheForAccount(account: Account, { silent = false } = {}): Promise<void> {
    const { emailAddress } = account;
    let begin = performance.now();
    try {
      await this.engines.resetCache(account, async () => {
        if (!silent) {
          await AppEnv.showErrorDialog({
            title: localized('Cleanup Started'),
            message: localized(
              'Quenby is clearing its cache %@. Depending on the size of the mailbox, this may take a few seconds or a few minutes. An alert will appear when cleanup is complete.',
              emailAddress,
            ),
          });
        }
        begin = performance.now();
      });
      // It tells nobody what it has deleted.
      Actions.readMailAgain();
      if (silent) return;
      const seconds = Math.ceil((performance.now() - begin) / 1000);
      void AppEnv.showErrorDialog({
        title: localized('Cleanup Complete'),
        message: localized(
          'Quenby reset the local cache for %@ in %@ seconds. Your mailbox will now begin to sync again.',
          emailAddress,
          seconds,
        ),
      });
    } catch (error) {
      void AppEnv.showErrorDialog({
        title: localized('Cleanup Error'),
        message: localized(
          'Quenby was unable to reset the local cache. %@',
          (error as Error).message,
        ),
      });
    }
  }

  /** The end of the account's engine log, in whole lines. Never fails. */
  async tailClientLog(accountId: string): Promise<string> {
    const name = `drovan-${accountId}.log`;
    try {
      const path = `${AppEnv.getConfigDirPath()}/${name}`;
      const bytes = await askHost('files:read', path, { lastBytes: LOG_TAIL_BYTES });
      const text = new TextDecoder().decode(bytes);
      return text.slice(text.indexOf('\n') + 1);
    } catch (error) {
      console.warn(`Could not append ${name} to drovan exception report:`, error);
      return '';
    }
  }

  /** In the system's file manager, beside the settings. */
  openLogs(): void {
    shellBridge.showItemInFolder(`${AppEnv.getConfigDirPath()}/config.json`);
  }

  /** Has the engines write down all that they say to the servers, and starts the program anew. */
  async toggleVerboseLogging(): Promise<void> {
    const { config } = AppEnv;
    const isOn = Boolean(config.get('core.sync.verboseUntil'));
    config.set('core.sync.verboseUntil', isOn ? 0 : Date.now() + VERBOSE_PERIOD_MS);
    await AppEnv.showErrorDialog({
      title: isOn
        ? localized('Verbose logging is now disabled')
        : localized('Verbose logging is now enabled'),
      message: isOn
        ? localized('Thank you for helping debug Quenby. Quenby will now restart.')
        : localized(
            'Verbose logging will be enabled for the next thirty minutes. This records all network traffic to your mail providers and will be quite slow. Restart Quenby and wait for your problem to occur, and then submit drovan-***.log files located in the directory: \n\n%@.\n\nQuenby will now restart.',
            AppEnv.getConfigDirPath(),
          ),
    });
    appBridge.relaunch();
    appBridge.quit();
  }

  private queueTask(task: Task): void {
    if (!DatabaseObjectRegistry.isInRegistry(task.constructor.name)) {
      console.log(task);
      throw new Error(
        'You must queue a `Task` instance which is registred with the DatabaseObjectRegistry',
      );
    }
    if (!task.id) {
      console.log(task);
      throw new Error(
        'Tasks must have an ID prior to being queued. Check that your Task constructor is calling `super`',
      );
    }
    if (!task.accountId) {
      throw new Error(
        `Tasks must have an accountId. Check your instance of ${task.constructor.name}.`,
      );
    }
    task.willBeQueued();
    task.status = Task.Status.Local;
    this.sendMessageToAccount(task.accountId, { type: 'queue-task', task: task.toJSON() });
    // Somebody may close the laptop right after their answer, as after any letter.
    const isNews = task instanceof MeetingChangeTask && (task.letters ?? []).length > 0;
    if (isNews || task instanceof EventRSVPTask) tellApplication('application:mail-departs', 0);
  }

  private cancelTask(taskOrId: Task | string): void {
    const task =
      typeof taskOrId === 'string' ? TaskQueue.queue().find(({ id }) => id === taskOrId) : taskOrId;
    if (task) {
      this.sendMessageToAccount(task.accountId, { type: 'cancel-task', taskId: task.id });
    }
  }

  private tellOfMessages(
    type: 'need-bodies' | 'need-files' | 'rules-have-run',
    messages: readonly Pick<Message, 'id' | 'accountId'>[],
    more: { readonly clickedId?: string } = {},
  ): void {
    for (const accountId of new Set(messages.map(message => message.accountId))) {
      const ids = messages.filter(one => one.accountId === accountId).map(({ id }) => id);
      // Opening a message must not end in a dialog: the notice tells already that the account is refused.
      this.engines.send(accountId, { type, ids, ...more });
    }
  }

  /** They are looked at again soon: nothing is kept for an engine that is not there. */
  private lookAt(folders: readonly Category[]): void {
    for (const [accountId, engine] of this.engines.clients) {
      const ids = folders.filter(folder => folder.accountId === accountId).map(({ id }) => id);
      if (ids.length > 0) engine.sendMessage({ type: 'look-at-folders', ids });
    }
  }

  private sendToAll(message: ClientMessage): void {
    for (const engine of this.engines.clients.values()) engine.sendMessage(message);
  }

  private receive(line: string, name: EngineLineName, engine: DrovanProcess): void {
    const delta = deltaIn(line, engine);
    if (!delta) return;
    const { modelClass, modelJSONs } = delta;
    const [first] = modelJSONs;
    switch (modelClass) {
      case 'ProcessState':
        if (first) this.noteState(first as unknown as ProcessState);
        return;
      case 'ProcessAccountSecretsUpdated':
        if (first) void KeyManager.extractAndStoreAccountSecrets(new Account(first));
        return;
      case 'ProcessIdentityRefreshNeeded':
        IdentityStore.fetchIdentitySoon();
        return;
      default:
        if (modelClass === 'Task')
          for (const { id } of modelJSONs) this.engines.noteAnswer(String(id));
        this.tellWindows(modelClass === 'Contact' ? withoutCards(delta) : name, delta);
    }
  }

  private noteState(state: ProcessState): void {
    if (state.isLoginAwaited === false) this.engines.noteLetIn(state.accountId);
    OnlineStatusStore.onSyncProcessStateReceived(state);
  }

  /** In place of the engine: whoever has saved it waits for the end of the task. */
  private tellOfWaitingDraft(save: DraftSave): void {
    const error = { key: WAITS_FOR_ENGINE };
    const delta: Delta = {
      type: 'persist',
      modelClass: 'Task',
      modelJSONs: [{ ...save, status: Task.Status.Complete, error }],
    };
    this.tellWindows(JSON.stringify(delta), delta);
  }

  /** @param line or its name, where the main process has it: long ones take their time on the way */
  private tellWindows(line: string | EngineLineName, delta: Delta): void {
    // First the others: they need as long as we do.
    ipcBridge.send('drovan-bridge-rebroadcast-to-all', line);
    this.apply(DatabaseChangeRecord.fromDelta(delta));
  }

  private apply(record: DatabaseChangeRecord): void {
    DatabaseStore.trigger(record);
    if (record.type !== 'persist') return;
    for (const task of record.objects) {
      if (!(task instanceof Task) || task.status !== Task.Status.Complete) continue;
      reportingErrors(() => (task.error ? task.onError(task.error) : task.onSuccess()));
    }
  }

  /** Whether the window can go at once. Else it calls back. */
  private mayUnload(done: () => void): boolean {
    const isRecent = performance.now() - this.lastUnloadWait < UNLOAD_WAIT_INTERVAL_MS;
    if (isRecent || appBridge.getOpenWindowCount() <= 1) return true;
    this.lastUnloadWait = performance.now();
    setTimeout(done, UNLOAD_WAIT_MS);
    return false;
  }
}

/** With their photos, the cards of an imported address book would keep all windows busy for minutes. */
function withoutCards(delta: Delta): string {
  const modelJSONs = delta.modelJSONs.map(contact => ({ ...contact, info: undefined }));
  return JSON.stringify({ ...delta, modelJSONs });
}

/** For one of several pieces of news: its failure must not cost the others. */
function reportingErrors(handle: () => void): void {
  try {
    handle();
  } catch (error) {
    AppEnv.reportError(error);
  }
}
