import { QuenbyStore } from '../../global/quenby-store';
import { localized } from '../../intl';
import { isBrowser } from '../../platform/current-platform';
import { ipcBridge } from '../../platform/ipc';
import { SoundRegistry } from '../../registries/sound-registry';
import { removeDraftFromReplica, writeDraftToReplica } from '../../services/browser-drafts';
import * as TypedAhead from '../../services/typed-ahead';
import { Actions } from '../actions';
import type { Contact } from '../models/contact';
import { Message } from '../models/message';
import { DestroyDraftTask } from '../tasks/destroy-draft-task';
import { SendDraftTask } from '../tasks/send-draft-task';
import { SyncbackDraftTask } from '../tasks/syncback-draft-task';
import { attachFromDisk } from './attachments/desktop-files';
import { DatabaseChangeRecord } from './database-change-record';
import { DatabaseStore } from './database-store';
import { DraftEditingSession } from './draft-editing-session';
import { DraftFactory, typedTextAsHTML, type ReplyBehavior, type ReplyType } from './draft-factory';
import { resolveContext, type AnswerContext } from './drafts/answered-message';
import { composerWindowKey, isOpenInOtherWindow } from './drafts/composer-windows';
import { DraftSender, SEND_LATER, type SendOptions } from './drafts/draft-sender';
import { fillInQuoteLater } from './drafts/fill-in-quote';
import { performedLocally } from './drafts/performed-locally';
import { prepareNewDraft } from './drafts/prepare-new-draft';
import { whenFetched } from './drafts/when-fetched';
import { FocusedContentStore } from './focused-content-store';
import { MessageStore } from './message-store';
import { QuotedPicturesStore } from './quoted-pictures-store';
import { TaskQueue } from './task-queue';
import { WorkspaceStore } from './workspace-store';

/** Either what has changed in the database, or whose sending has begun or ended. */
export interface DraftChange extends Partial<DatabaseChangeRecord> {
  readonly headerMessageId?: string;
}

interface AnswerRequest extends AnswerContext {
  readonly popout?: boolean;
}

interface ReplyRequest extends AnswerRequest {
  readonly type: ReplyType;
  readonly behavior?: ReplyBehavior;
}

interface DeliveryFailure {
  readonly headerMessageId: string;
  readonly threadId?: string;
  readonly errorMessage: string;
  readonly errorDetail?: string;
}

type DraftReference = Pick<Message, 'id' | 'accountId' | 'headerMessageId'>;

interface ComposerOptions {
  readonly newDraft?: boolean;
  readonly errorMessage?: string;
  readonly errorDetail?: string;
}

/** Whoever forwards a message that has not been fetched yet waits for it. */
const LONGEST_FETCH_MS = 10_000;
/** A window that takes longer to close would look as if it hung. */
const LONGEST_UNLOAD_WAIT_MS = 700;
/** For the messages of the last moment to leave the page. */
const BEFORE_UNLOAD_MS = 15;
/** The conversation shows first that the message is a draft again. */
const BEFORE_FAILURE_IS_SHOWN_MS = 300;

/** The drafts that are open in this window: begins them, sends them, and loses none of them. */
class DraftStoreClass extends QuenbyStore<[change: DraftChange]> {
  private readonly sessions = new Map<string, DraftEditingSession>();
  private readonly sending = new Map<string, boolean>();
  /** The drafts that are just being made, by what they are for. */
  private readonly wishes = new Set<string>();
  private readonly sender = new DraftSender({
    session: headerMessageId => this.sessionForClientId(headerMessageId),
    isSessionHeld: headerMessageId => this.sessions.has(headerMessageId),
    finish: session => this._doneWithSession(session),
    mark: (headerMessageId, isSending) => this.mark(headerMessageId, isSending),
    tell: headerMessageId => this.trigger({ headerMessageId }),
  });

  constructor() {
    super();
    this.listenTo(DatabaseStore, this.draftsChanged);
    this.listenTo(Actions.composeReply, reply =>
      this.awaitingText(reply, answer => this.composeReply(answer)),
    );
    this.listenTo(Actions.composeForward, forward =>
      this.awaitingText(forward, answer => this.composeForward(answer)),
    );
    this.listenTo(Actions.composeAndSendForward, this.composeAndSendForward);
    this.listenTo(Actions.composePopoutDraft, this.composePopoutDraft);
    this.listenTo(Actions.composeNewBlankDraft, () =>
      this.once('new', () => this.composeNewBlankDraft()),
    );
    this.listenTo(Actions.composeNewDraftToRecipient, this.composeNewDraftToRecipient);
    this.listenTo(Actions.sendQuickReply, this.sendQuickReply);
    this.listenTo(Actions.sendDraft, this.sendDraft);
    this.listenTo(Actions.destroyDraft, this.destroyDraft);
    if (AppEnv.isMainWindow()) {
      this.listenTo(Actions.draftDeliverySucceeded, ({ headerMessageId }) =>
        this.delivered(headerMessageId),
      );
      this.listenTo(Actions.draftDeliveryFailed, this.deliveryFailed);
      ipcBridge.on('new-message', () => Actions.composeNewBlankDraft());
    }
    ipcBridge.on('mailto', (_event, link: string) => void this.composeForLink(link));
    ipcBridge.on('mailfiles', (_event, paths: readonly string[]) => this.composeWithFiles(paths));
    AppEnv.onBeforeUnload(done => this.mayUnload(done));
    // Whoever goes on in another window finds there what they have written here, or sends it from there.
    window.addEventListener('browser-window-blur', () => this.saveAll());
  }

  /** The session of a draft that is not there has no draft. */
  async sessionForClientId(headerMessageId: string): Promise<DraftEditingSession> {
    if (!headerMessageId) {
      throw new Error('DraftStore::sessionForClientId requires a headerMessageId');
    }
    const session = this.sessions.get(headerMessageId) ?? this._createSession(headerMessageId);
    // The next to ask may find what this one did not.
    if (!(await session.prepare())) this._doneWithSession(session);
    return session;
  }

  isSendingDraft(headerMessageId: string): boolean {
    return this.sending.get(headerMessageId) ?? false;
  }

  _createSession(headerMessageId: string, draft?: Message): DraftEditingSession {
    const session = new DraftEditingSession(headerMessageId, draft);
    this.sessions.set(headerMessageId, session);
    return session;
  }

  _doneWithSession(session: DraftEditingSession): void {
    const { headerMessageId } = session;
    session.teardown();
    if (this.sessions.get(headerMessageId) === session) this.sessions.delete(headerMessageId);
  }

  private saveAll(): void {
    for (const { changes } of this.sessions.values()) {
      changes.commit().catch(error => AppEnv.reportError(error));
    }
  }

  private mark(headerMessageId: string, isSending: boolean | undefined): void {
    if (isSending === undefined) this.sending.delete(headerMessageId);
    else this.sending.set(headerMessageId, isSending);
  }

  private sendingEnded(headerMessageId: string): void {
    this.mark(headerMessageId, undefined);
    this.trigger({ headerMessageId });
  }

  private draftsChanged(change: DatabaseChangeRecord): void {
    if (change.objectClass !== 'Message') return;
    const messages = change.objects as readonly Message[];
    for (const message of messages) {
      if (this.isSentElsewhere(message)) AppEnv.close();
      if (!this.isSendingDraft(message.headerMessageId)) continue;
      if (message.draft) this.followSchedule(message);
      // Only the main window hears how a delivery ended.
      else this.delivered(message.headerMessageId);
    }
    if (messages.some(({ draft }) => draft)) this.trigger(change);
  }

  /** Nothing that is written in this composer window would reach anybody. What has been stays in sight. */
  private isSentElsewhere({ id, draft, headerMessageId }: Message): boolean {
    if (draft || !AppEnv.isComposerWindow()) return false;
    const session = this.sessions.get(headerMessageId);
    return session?.draft()?.id === id && !session.changes.isDirty();
  }

  /** The open conversation shows the draft for a moment longer: its composer would flash up. */
  private delivered(headerMessageId: string): void {
    const isShown = () =>
      MessageStore.items().some(
        message => message.draft && message.headerMessageId === headerMessageId,
      );
    if (!isShown()) {
      this.sendingEnded(headerMessageId);
      return;
    }
    const stop = MessageStore.listen(() => {
      if (isShown()) return;
      stop();
      this.sendingEnded(headerMessageId);
    });
  }

  /** A message that waits for its moment can be taken back, or fail where it was to be sent from. */
  private followSchedule(draft: Message): void {
    const schedule = draft.metadataForPluginId(SEND_LATER);
    if (!schedule || schedule.expiration) return;
    const { threadId, headerMessageId } = draft;
    if (schedule.sendFailed) {
      const errorMessage = localized(
        'Quenby could not send this message: %@',
        schedule.error ?? '',
      );
      Actions.draftDeliveryFailed({ threadId, headerMessageId, errorMessage });
    } else if (schedule.isUndoSend) {
      this.sendingEnded(headerMessageId);
    }
  }

  /** Lets packages prepare it, saves it, and shows it in a window of its own if that is wanted. */
  private async _finalizeAndPersistNewMessage(draft: Message, { popout = false } = {}) {
    const { headerMessageId } = draft;
    prepareNewDraft(draft);
    const held = this.sessions.get(headerMessageId);
    const current = held?.draft();
    if (held && current) {
      // An answer that has been begun: what the person has written stays, saved or not.
      held.changes.add({ to: draft.to, cc: draft.cc }, { skipSaving: true });
    } else {
      if (isBrowser()) draft.id ??= `draft-${headerMessageId}`;
      this._createSession(headerMessageId, draft);
    }
    if (!popout) TypedAhead.giveTo(headerMessageId);
    const saved = held?.draft() ?? draft;
    const task = new SyncbackDraftTask({ draft: saved });
    Actions.queueTask(task);
    if (isBrowser()) await showInBrowser(saved);
    else await performedLocally(task);
    if (popout) void this.composePopoutDraft(headerMessageId);
    return { headerMessageId, draft: saved };
  }

  /** Whoever clicks twice wants one draft. */
  private async once(wish: string, fulfil: () => Promise<void>): Promise<void> {
    if (this.wishes.has(wish)) return;
    this.wishes.add(wish);
    try {
      await fulfil();
    } catch (error) {
      tellOfFailure(localized('Could not create the draft. Please try again.'), error);
    } finally {
      this.wishes.delete(wish);
    }
  }

  /** The person types on meanwhile. */
  private awaitingText<Request extends AnswerRequest & { readonly type?: ReplyType }>(
    request: Request,
    compose: (request: Request) => Promise<object | undefined>,
  ): Promise<void> {
    const { thread, threadId, message, messageId, type = 'forward' } = request;
    const { popout = WorkspaceStore.isCompactLayout() } = request;
    const answered = message?.id ?? messageId ?? thread?.id ?? threadId;
    return this.once(`${type} ${answered}`, async () => {
      TypedAhead.begin({ inWindow: popout });
      if (!(await compose({ ...request, popout }))) TypedAhead.end();
    });
  }

  private async composeReply(reply: ReplyRequest) {
    const { type, behavior, popout } = reply;
    try {
      const { thread, message } = await resolveContext(reply);
      if (!thread || !message) {
        AppEnv.reportError(new Error('composeReply: could not resolve the thread or message'), {
          threadId: reply.threadId,
          messageId: reply.messageId,
          resolvedThread: Boolean(thread),
          resolvedMessage: Boolean(message),
        });
        return undefined;
      }
      const draft = await DraftFactory.createOrUpdateDraftForReply({
        thread,
        message,
        type,
        behavior,
      });
      const result = await this._finalizeAndPersistNewMessage(draft, { popout });
      if (message.id && typeof message.body !== 'string') {
        void fillInQuoteLater(message, () => this.sessions.get(draft.headerMessageId));
      }
      return result;
    } catch (error) {
      console.error('[reply] draft creation failed:', error);
      tellOfFailure(localized('Could not create the reply draft. Please try again.'), error);
      return undefined;
    }
  }

  private async composeForward({
    to,
    popout,
    ...context
  }: AnswerRequest & { readonly to?: readonly Contact[] }) {
    try {
      const { thread, message: known } = await resolveContext(context);
      if (!thread || !known) return undefined;
      const message = await wholeMessage(known);
      const draft = await DraftFactory.createDraftForForward({ thread, message });
      if (to) draft.to = [...to];
      return await this._finalizeAndPersistNewMessage(draft, { popout });
    } catch (error) {
      console.error('[forward] draft creation failed:', error);
      tellOfFailure(localized('Could not create the draft. Please try again.'), error);
      return undefined;
    }
  }

  private async composeAndSendForward(
    forward: AnswerRequest & { readonly to: readonly Contact[] },
  ): Promise<void> {
    const made = await this.composeForward({ ...forward, popout: false });
    if (made) await this.sendDraft(made.headerMessageId);
  }

  private async composeNewBlankDraft(): Promise<void> {
    TypedAhead.begin({ inWindow: true });
    const draft = await DraftFactory.createDraft();
    const { headerMessageId } = await this._finalizeAndPersistNewMessage(draft);
    await this.composePopoutDraft(headerMessageId, { newDraft: true });
  }

  private async composeNewDraftToRecipient(contact: Contact): Promise<void> {
    const draft = await DraftFactory.createDraft({ to: [contact] });
    await this._finalizeAndPersistNewMessage(draft, { popout: true });
  }

  private async composeForLink(link: string): Promise<void> {
    const draft = await DraftFactory.createDraftForMailto(link);
    try {
      await this._finalizeAndPersistNewMessage(draft, { popout: true });
    } catch (error) {
      void AppEnv.showErrorDialog(String(error));
    }
  }

  private async composeWithFiles(paths: readonly string[]): Promise<void> {
    const draft = await DraftFactory.createDraft();
    const { headerMessageId } = await this._finalizeAndPersistNewMessage(draft);
    // Also when one of them could not be attached: the person has been told.
    await Promise.all(paths.map(source => attachFromDisk({ headerMessageId, source })));
    await this.composePopoutDraft(headerMessageId);
  }

  /** Answers without a composer: from a notification, for instance. */
  private async sendQuickReply(context: AnswerContext, text: string): Promise<void> {
    if (AppEnv.config.get('core.sending.sounds')) void SoundRegistry.playSound('hit-send');
    const { thread, message } = await resolveContext(context);
    if (!thread || !message) return;
    const draft = await DraftFactory.createDraftForReply({ message, thread, type: 'reply' });
    const reply = draft.plaintext ? text : typedTextAsHTML(text);
    draft.body = `${reply}\n\n${draft.body}`;
    draft.pristine = false;
    const task = new SyncbackDraftTask({ draft });
    Actions.queueTask(task);
    try {
      await performedLocally(task);
    } catch (error) {
      const { message: problem } = error as Error;
      void AppEnv.showErrorDialog(localized('Sorry, this message could not be sent. %@', problem));
      return;
    }
    await this.sendDraft(draft.headerMessageId);
  }

  private async composePopoutDraft(
    headerMessageId: string,
    options: ComposerOptions = {},
  ): Promise<void> {
    if (!headerMessageId) {
      throw new Error('DraftStore::onPopoutDraftId - You must provide a headerMessageId');
    }
    const session = await this.sessionForClientId(headerMessageId);
    const draft = session.draft();
    if (!draft) return;
    const showsQuotedPictures = await QuotedPicturesStore.mayLoadIn(draft);
    // The new window gets the text all the same, and tries again.
    await session.changes.commit().catch(error => AppEnv.reportError(error));
    const draftJSON = session.draft()!.toJSON();
    AppEnv.newWindow({
      // It shows itself when there is something to see.
      hidden: true,
      windowType: 'composer',
      windowKey: composerWindowKey(headerMessageId),
      windowProps: { ...options, headerMessageId, draftJSON, showsQuotedPictures },
      title: options.newDraft ? localized('New Message') : localized('Message'),
    });
  }

  private async destroyDraft(draft: DraftReference): Promise<void> {
    const { accountId, headerMessageId, id: knownId } = draft;
    const session = this.sessions.get(headerMessageId);
    if (session) {
      session.removeFormerCopies();
      this._doneWithSession(session);
    }
    for (const task of TaskQueue.queue()) {
      const isOfDraft = task instanceof SyncbackDraftTask || task instanceof SendDraftTask;
      if (isOfDraft && task.headerMessageId === headerMessageId) Actions.cancelTask(task);
    }
    const id = knownId ?? (await idAfterSave(session, { accountId, headerMessageId }));
    if (id) Actions.queueTask(new DestroyDraftTask({ accountId, messageIds: [id] }));
    else console.warn('Tried to delete a draft that had no ID assigned yet.');
    if (isBrowser() && id) {
      await removeDraftFromReplica(id).catch(() => {});
      const gone = new Message({ id, accountId, headerMessageId, draft: true });
      tellOfChange('unpersist', gone);
    }
    if (AppEnv.isComposerWindow()) AppEnv.close();
  }

  private sendDraft(headerMessageId: string, options: SendOptions = {}): Promise<void> {
    return this.sender.send(headerMessageId, options);
  }

  private deliveryFailed(failure: DeliveryFailure): void {
    const { headerMessageId, threadId, errorMessage, errorDetail } = failure;
    this.mark(headerMessageId, false);
    this.trigger({ headerMessageId });
    setTimeout(() => {
      const focused = FocusedContentStore.focused('thread');
      if (focused && focused.id === threadId) {
        void AppEnv.showErrorDialog(errorMessage, { detail: errorDetail });
      } else {
        void this.composePopoutDraft(headerMessageId, { errorMessage, errorDetail });
      }
    }, BEFORE_FAILURE_IS_SHOWN_MS);
  }

  /** Whether nothing would be lost. Else it calls back when the drafts are saved. */
  private mayUnload(done: () => void): boolean {
    const work: Promise<unknown>[] = [...this.sender.running()];
    for (const session of this.sessions.values()) {
      const draft = session.draft();
      if (!draft) continue;
      const { changes } = session;
      if (draft.pristine && !AppEnv.isMainWindow()) {
        const { id, accountId, headerMessageId } = draft;
        if (!id || isOpenInOtherWindow(headerMessageId)) continue;
        Actions.queueTask(new DestroyDraftTask({ accountId, messageIds: [id] }));
      } else if (changes.isDirty() || changes.isSaving()) {
        work.push(changes.commitBeforeEnd());
      }
    }
    if (work.length === 0) return true;
    const limit = new Promise(resolve => setTimeout(resolve, LONGEST_UNLOAD_WAIT_MS));
    void Promise.race([Promise.allSettled(work), limit]).then(() => {
      this.sessions.clear();
      setTimeout(done, BEFORE_UNLOAD_MS);
    });
    return false;
  }
}

export const DraftStore = new DraftStoreClass();

/** A draft that has just moved to another account gets its id there with the save that is under way. */
async function idAfterSave(
  session: DraftEditingSession | undefined,
  draft: Pick<Message, 'accountId' | 'headerMessageId'>,
): Promise<string | undefined> {
  await session?.changes.commit().catch(() => {});
  return (await DatabaseStore.findBy(Message, { ...draft, draft: true }))?.id;
}

/** An answer makes sense without a quote, but whoever gets a forward has nothing else. */
async function wholeMessage(message: Message): Promise<Message> {
  if (typeof message.body === 'string' || !message.id) return message;
  const fetched = await whenFetched(message, LONGEST_FETCH_MS);
  if (fetched) return fetched;
  throw new Error(localized('Could not download the original message. Please try again.'));
}

function tellOfFailure(text: string, error: unknown): void {
  AppEnv.reportError(error);
  void AppEnv.showErrorDialog(`${text}\n\n(${(error as Error).message})`);
}

/** Views need not wait for the hosted service to send the draft back. */
async function showInBrowser(draft: Message): Promise<void> {
  const isStored = await writeDraftToReplica(draft).catch(error => {
    const problem = `draft could not be written to the replica: ${error?.message ?? 'unknown'}`;
    AppEnv.reportError(new Error(problem));
    return false;
  });
  if (!isStored) tellOfChange('persist', draft);
}

function tellOfChange(type: 'persist' | 'unpersist', draft: Message): void {
  DatabaseStore.trigger(
    new DatabaseChangeRecord({
      type,
      objectClass: 'Message',
      objects: [draft],
      objectsRawJSON: [draft.toJSON()],
    }),
  );
}
