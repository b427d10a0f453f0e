import { QuenbyStore } from '../../global/quenby-store';
import { localized } from '../../intl';
import { isBrowser } from '../../platform/current-platform';
import { tellApplication, type DepartingMail } from '../../platform/application-requests';
import { ipcBridge } from '../../platform/ipc';
import { isDraftPoppedOut, setDraftPoppedOut } from '../../services/popped-out-drafts';
import * as LocalDrafts from '../../services/replica/local-drafts';
import * as TypedAhead from '../../services/typed-ahead';
import {
  endForOtherWindows,
  handOverTypedText,
  isForOtherWindow,
} from '../../services/typed-for-other-window';
import { whenTypedTextIsHere } from '../../services/typed-in-other-window';
import { Actions, type DraftReference } from '../actions';
import { Message } from '../models/message';
import {
  SEND_LATER,
  isDue,
  isHeld,
  isScheduled,
  isTakenBack,
  scheduleOf,
} from '../models/send-schedule';
import { lateTextId } from '../models/utils/late-text-id';
import { DestroyDraftTask } from '../tasks/destroy-draft-task';
import { SendDraftTask } from '../tasks/send-draft-task';
import { SyncbackDraftTask } from '../tasks/syncback-draft-task';
import { SyncbackMetadataTask } from '../tasks/syncback-metadata-task';
import { Task } from '../tasks/task';
import { areFilesArriving } from './attachments/draft-files';
import type { DatabaseChangeRecord } from './database-change-record';
import { DatabaseStore } from './database-store';
import type { DraftEditingSession } from './draft-editing-session';
import { browserDraftId } from './drafts/browser-draft-id';
import { composerWindowKey, isOpenInOtherWindow } from './drafts/composer-windows';
import { allMailHasLeft, departingMail } from './drafts/departing-mail';
import { DraftSender, type SendOptions } from './drafts/draft-sender';
import { goOnWriting } from './drafts/go-on-writing';
import { tellOfPauses, whenLeftAlone } from './drafts/left-alone';
import { NewDrafts } from './drafts/new-drafts';
import * as OpenSessions from './drafts/open-sessions';
import { performedLocally } from './drafts/performed-locally';
import { hideInBrowser, showInBrowser } from './drafts/shown-in-browser';
import { keepBeside } from './drafts/text-from-elsewhere';
import { takeBackWaiting } from './drafts/waiting-draft';
import { FocusedContentStore } from './focused-content-store';
import { FocusedPerspectiveStore } from './focused-perspective-store';
import { MessageStore } from './message-store';
import { QuotedPicturesStore } from './quoted-pictures-store';
import { TaskQueue } from './task-queue';
import { isOnlyWaiting } from './waiting-draft-store';
import { WorkspaceStore } from './workspace-store';

/** Either what has changed in the database, or whose sending has begun or ended. */
export interface DraftChange extends Partial<DatabaseChangeRecord> {
  readonly headerMessageId?: string;
}

interface DeliveryFailure {
  readonly headerMessageId: string;
  readonly threadId?: string;
  readonly errorMessage: string;
  readonly errorDetail?: string;
}

interface ComposerOptions {
  readonly newDraft?: boolean;
  readonly errorMessage?: string;
  readonly errorDetail?: string;
}

/** A window that takes longer to close would look as if it hung. */
const LONGEST_UNLOAD_WAIT_MS = 700;
/** There the page itself writes the text down, and loads again in sight of the person. */
const LONGEST_UNLOAD_WAIT_IN_BROWSER_MS = 2500;
/** For the messages of the last moment to leave the page. */
const BEFORE_UNLOAD_MS = 15;
/** The conversation shows first that the message is a draft again. */
const BEFORE_FAILURE_IS_SHOWN_MS = 300;

/** Holds the drafts that are open in this window, and loses none of them. */
class DraftStoreClass extends QuenbyStore<[change: DraftChange]> {
  private readonly sending = new Map<string, boolean>();
  /** Those among them that wait for their moment. A draft also tells that it was taken back once before. */
  private readonly scheduled = new Set<string>();
  /** Those among these that were sent in another window, which also has them back. */
  private readonly heldElsewhere = new Set<string>();
  /** What the sync engines are about to send. */
  private leaving: readonly SendDraftTask[] = [];
  private readonly sender = new DraftSender({
    mark: (headerMessageId, isSending) => this.mark(headerMessageId, isSending),
    tell: headerMessageId => this.trigger({ headerMessageId }),
  });

  constructor() {
    super();
    this.listenTo(DatabaseStore, this.draftsChanged);
    const newDrafts = new NewDrafts({
      openWindow: (headerMessageId, options) => this.composePopoutDraft(headerMessageId, options),
      send: headerMessageId => this.sendDraft(headerMessageId),
    });
    this.listenTo(Actions.composeReply, reply => newDrafts.composeReply(reply));
    this.listenTo(Actions.composeForward, forward => newDrafts.composeForward(forward));
    this.listenTo(Actions.composeAndSendForward, forward =>
      newDrafts.composeAndSendForward(forward),
    );
    this.listenTo(Actions.composeNewBlankDraft, () => newDrafts.composeNewBlankDraft());
    this.listenTo(Actions.composeNewDraftToRecipient, contact =>
      newDrafts.composeNewDraftToRecipient(contact),
    );
    this.listenTo(Actions.sendQuickReply, (context, text) =>
      newDrafts.sendQuickReply(context, text),
    );
    handOverTypedText();
    tellOfPauses();
    this.listenTo(Actions.composePopoutDraft, this.composePopoutDraft);
    this.listenTo(Actions.sendDraft, this.sendDraft);
    this.listenTo(Actions.destroyDraft, this.destroyDraft);
    this.listenTo(Actions.queueTasks, this.followUndo);
    this.listenTo(TaskQueue, this.followTasks);
    if (AppEnv.isMainWindow()) {
      this.listenTo(Actions.draftDeliverySucceeded, ({ headerMessageId }) =>
        this.delivered(headerMessageId),
      );
      this.listenTo(Actions.draftDeliveryFailed, this.deliveryFailed);
      this.listenTo(Actions.composerWindowSentDraft, headerMessageId => {
        this.followSentDraft(headerMessageId);
        this.scheduled.add(headerMessageId);
        this.heldElsewhere.delete(headerMessageId);
      });
      const composeNew = () => Actions.composeNewBlankDraft();
      ipcBridge.on('new-message', composeNew);
      AppEnv.commands.add(document.body, 'application:new-message', composeNew);
      ipcBridge.on('report-when-mail-has-left', () => {
        const report = () => tellApplication('application:mail-has-left');
        allMailHasLeft().then(report, error => AppEnv.reportError(error));
      });
      ipcBridge.on('report-departing-mail', () => {
        const report = (mail: DepartingMail) => tellApplication('application:departing-mail', mail);
        departingMail().then(report, error => AppEnv.reportError(error));
      });
    }
    ipcBridge.on('mailto', (_event, link: string) => void newDrafts.composeForLink(link));
    ipcBridge.on('mailfiles', (_event, paths: readonly string[]) =>
      newDrafts.composeWithFiles(paths),
    );
    AppEnv.onBeforeUnload(done => this.mayUnload(done));
    // Whoever goes on in another window finds there what they have written here, or sends it from there.
    window.addEventListener('browser-window-blur', () => this.saveAll());
  }

  /** The session of a draft that is not there has no draft. */
  async sessionForClientId(headerMessageId: string): Promise<DraftEditingSession> {
    if (!headerMessageId) {
      throw new Error('DraftStore::sessionForClientId requires a headerMessageId');
    }
    const session = await OpenSessions.prepared(headerMessageId);
    const draft = session.draft();
    if (draft) this.leaveWhileHeld(draft);
    return session;
  }

  isSendingDraft(headerMessageId: string): boolean {
    return this.sending.get(headerMessageId) ?? false;
  }

  /** Whether the person is at it here, or may be in its own window. It may say half of what they want to say. */
  isBeingWritten(headerMessageId: string): boolean {
    if (isOpenInOtherWindow(headerMessageId)) return true;
    const session = OpenSessions.held(headerMessageId);
    if (!session) return false;
    return isUnsaved(session) || (document.hasFocus() && hasCaret(session));
  }

  /** Resolves when the person has come to a pause in the draft. */
  whenLeftAlone(draft: Message): Promise<void> {
    return whenLeftAlone(draft);
  }

  _createSession(headerMessageId: string, draft?: Message): DraftEditingSession {
    return OpenSessions.open(headerMessageId, draft);
  }

  _doneWithSession(session: DraftEditingSession): void {
    OpenSessions.end(session);
  }

  /** Whether something that was written would be lost with this page. */
  hasUnsavedChanges(): boolean {
    return (
      OpenSessions.all().some(isUnsaved) || areFilesArriving() || this.sender.running().length > 0
    );
  }

  /** For whoever asks that: an address that is being typed, say, does not belong to its draft yet. */
  async takeInTyped(): Promise<void> {
    await Promise.all(OpenSessions.all().map(session => session.finishInput?.()));
    await TypedAhead.end();
  }

  private saveAll(): void {
    for (const { changes } of OpenSessions.all()) {
      changes.commit().catch(error => AppEnv.reportError(error));
    }
  }

  private mark(headerMessageId: string, isSending: boolean | undefined): void {
    if (isSending !== this.sending.get(headerMessageId)) {
      this.scheduled.delete(headerMessageId);
      this.heldElsewhere.delete(headerMessageId);
    }
    if (isSending === undefined) this.sending.delete(headerMessageId);
    else this.sending.set(headerMessageId, isSending);
  }

  /** Its window has closed. What becomes of it is to be seen here. */
  private followSentDraft(headerMessageId: string): void {
    this.mark(headerMessageId, true);
    this.trigger({ headerMessageId });
  }

  /**
   * A message can wait for a connection longer than the program runs, and be sent from another window.
   * Whoever wrote on in its draft would lose that as soon as the message leaves, as it was sent.
   */
  private followTasks(): void {
    for (const { id, headerMessageId } of this.leaving) {
      const task = TaskQueue.allTasks().find(other => other.id === id);
      // Forgotten with the account's cache, for example: then the message is a draft again.
      const isOff = !task || task.status === Task.Status.Cancelled || Boolean(task.error);
      if (isOff) this.sendingEnded(headerMessageId);
    }
    this.leaving = TaskQueue.queue().filter(task => task instanceof SendDraftTask);
    for (const { headerMessageId } of this.leaving) {
      if (this.isSendingDraft(headerMessageId)) continue;
      // An assistant has sent it, say: the composer is about to go.
      this.leaveSent(headerMessageId);
      this.followSentDraft(headerMessageId);
    }
  }

  private sendingEnded(headerMessageId: string): void {
    this.mark(headerMessageId, undefined);
    this.trigger({ headerMessageId });
  }

  private draftsChanged(change: DatabaseChangeRecord): void {
    if (change.objectClass !== 'Message') return;
    const messages = change.objects as readonly Message[];
    for (const message of messages) {
      if (this.isSentElsewhere(message)) this.leaveSent(message.headerMessageId);
      if (message.draft && change.type === 'persist') this.leaveWhileHeld(message);
      if (!this.isSendingDraft(message.headerMessageId)) continue;
      if (message.draft) this.followSchedule(message);
      // Only the main window hears how a delivery ended.
      else this.delivered(message.headerMessageId);
    }
    if (messages.some(({ draft }) => draft)) this.trigger(change);
  }

  /** Nothing that is written into it here would reach anybody any more. */
  private isSentElsewhere({ id, draft, headerMessageId }: Message): boolean {
    if (draft || this.isSendingDraft(headerMessageId)) return false;
    return OpenSessions.held(headerMessageId)?.draft()?.id === id;
  }

  /** Sent in another window, it can still be taken back. Whatever was changed here would leave with it. */
  private leaveWhileHeld(draft: Message): void {
    const { headerMessageId } = draft;
    const schedule = scheduleOf(draft);
    if (!isHeld(schedule) || isDue(schedule) || this.sending.has(headerMessageId)) return;
    // A save that is still on its way brings the schedule along, as after a reload of the page that has sent it.
    this.leaveSent(headerMessageId, { isUndelivered: false });
    this.followSentDraft(headerMessageId);
    this.scheduled.add(headerMessageId);
    this.heldElsewhere.add(headerMessageId);
  }

  private leaveSent(
    headerMessageId: string,
    { isUndelivered } = { isUndelivered: LocalDrafts.isUndelivered(headerMessageId) },
  ): void {
    const session = OpenSessions.held(headerMessageId);
    if (!session) return;
    const isWrittenOn = session.changes.isUnsaved('body') || isUndelivered;
    OpenSessions.end(session);
    const kept = isWrittenOn ? this.goOnBeside(session.draft()!) : Promise.resolve();
    // A text that could not be saved stays in sight.
    kept.then(() => closeComposer(headerMessageId)).catch(error => AppEnv.reportError(error));
  }

  /** What has been written since becomes a draft of its own, and the person goes on in that. */
  private async goOnBeside(draft: Message): Promise<void> {
    const { accountId, headerMessageId } = draft;
    const task = keepBeside(draft, lateTextId(headerMessageId, draft.body ?? ''));
    if (isBrowser()) {
      await showInBrowser(task.draft);
      // What this browser would still deliver of the former one is in there.
      await hideInBrowser({ id: browserDraftId(headerMessageId), accountId, headerMessageId });
    } else await performedLocally(task);
    await this.composePopoutDraft(task.headerMessageId);
  }

  /** The open conversation shows the draft for a moment longer: its composer would flash up. */
  private delivered(headerMessageId: string): void {
    // Taken back too late: no composer will come for what is typed.
    if (TypedAhead.isFor(headerMessageId)) void TypedAhead.end();
    if (isForOtherWindow(headerMessageId)) void endForOtherWindows();
    const isShown = () => isInOpenConversation(headerMessageId);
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
    const schedule = scheduleOf(draft);
    const { threadId, headerMessageId } = draft;
    if (isScheduled(schedule)) this.scheduled.add(headerMessageId);
    if (!schedule || isScheduled(schedule) || !this.scheduled.has(headerMessageId)) return;
    if (this.heldElsewhere.has(headerMessageId)) {
      if (schedule.sendFailed || isTakenBack(schedule)) this.sendingEnded(headerMessageId);
    } else if (schedule.sendFailed) {
      const errorMessage = localized(
        'Quenby could not send this message: %@',
        schedule.error ?? '',
      );
      Actions.draftDeliveryFailed({ threadId, headerMessageId, errorMessage });
    } else if (isTakenBack(schedule)) {
      this.sendingEnded(headerMessageId);
      // Its composer is gone, and whoever takes a message back wants to change it.
      if (AppEnv.isMainWindow() && !isAtHand(headerMessageId)) {
        void this.composePopoutDraft(headerMessageId);
      }
    }
  }

  /** Until the message is a draft again, the next words would be shortcuts. */
  private followUndo(tasks: readonly Task[]): void {
    // In another window.
    if (Actions.queueTasks.firing) return;
    for (const task of tasks) {
      if (task.isUndo && task instanceof SyncbackDraftTask) {
        this.showAgain(task).catch(error => AppEnv.reportError(error));
      }
      if (!task.isUndo || !(task instanceof SyncbackMetadataTask)) continue;
      const { pluginId, modelHeaderMessageId: id } = task;
      if (pluginId !== SEND_LATER || !id || !this.isSendingDraft(id)) continue;
      // A browser has all composers in the same page. On the desktop the main window opens the others.
      const isInThisWindow = isBrowser() || isAtHand(id);
      if (!isInThisWindow && !AppEnv.isMainWindow()) continue;
      // Sent from a conversation's own window, it can be taken back in the main one, and is gone on with there.
      this.heldElsewhere.delete(id);
      goOnWriting(id, isInThisWindow);
    }
  }

  private async composePopoutDraft(
    headerMessageId: string,
    options: ComposerOptions = {},
  ): Promise<void> {
    if (!headerMessageId) {
      throw new Error('DraftStore::onPopoutDraftId - You must provide a headerMessageId');
    }
    // Whoever wants to change it takes it back first.
    if (this.isSendingDraft(headerMessageId)) return;
    const opening = this.sessionForClientId(headerMessageId);
    const session = OpenSessions.held(headerMessageId)!;
    const found = await session.found();
    // Its text may still be on its way from the server: the window waits for that in sight of the person.
    if (session.draft() || typeof found?.body === 'string') await opening;
    const draft = session.draft() ?? found;
    if (!draft) return;
    const showsQuotedPictures = await QuotedPicturesStore.mayLoadIn(draft);
    // The new window gets the text all the same, and tries again.
    await session.changes.commit().catch(error => AppEnv.reportError(error));
    const draftJSON = (session.draft() ?? draft).toJSON();
    const isSaved = !isUnsaved(session);
    const isTypedAhead = isForOtherWindow(headerMessageId);
    // A window that is open already only comes forward, and must not take the next keys before the first.
    if (isTypedAhead) Actions.announceTypedText(headerMessageId);
    AppEnv.newWindow({
      // It shows itself when there is something to see.
      hidden: true,
      windowType: 'composer',
      windowKey: composerWindowKey(headerMessageId),
      windowProps: {
        ...options,
        ...{ headerMessageId, draftJSON, isSaved, showsQuotedPictures, isTypedAhead },
      },
      title: options.newDraft ? localized('New Message') : localized('Message'),
    });
  }

  private async destroyDraft(draft: DraftReference): Promise<void> {
    const { accountId, headerMessageId } = draft;
    const knownId = isOnlyWaiting(draft) ? undefined : draft.id;
    let session = OpenSessions.held(headerMessageId);
    // The list of drafts has them without their text.
    if (draft.pristine === false) session ??= OpenSessions.open(headerMessageId);
    const written = session && (session.draft() ?? (await session.found()));
    const keepsFiles = offerBack(written);
    if (session) {
      session.removeFormerCopies(keepsFiles);
      OpenSessions.end(session);
    }
    for (const task of TaskQueue.queue()) {
      const isOfDraft = task instanceof SyncbackDraftTask || task instanceof SendDraftTask;
      if (isOfDraft && task.headerMessageId === headerMessageId) Actions.cancelTask(task);
    }
    const id = knownId ?? (await idAfterSave(session, { accountId, headerMessageId }));
    if (id) {
      Actions.queueTask(new DestroyDraftTask({ accountId, messageIds: [id], keepsFiles }));
      // It may have been on its way to an account that has no sync engine.
      await takeBackWaiting(headerMessageId, { except: accountId });
    } else if (!(await takeBackWaiting(headerMessageId))) {
      console.warn('Tried to delete a draft that had no ID assigned yet.');
    }
    if (isBrowser() && id) await hideInBrowser({ id, accountId, headerMessageId });
    if (AppEnv.isComposerWindow()) AppEnv.close();
  }

  /** Its composer went with it, and whoever wants it back may have been writing in that. */
  private async showAgain(task: SyncbackDraftTask): Promise<void> {
    const { threadId, headerMessageId } = task.draft;
    if (isBrowser()) await showInBrowser(task.draft);
    else await performedLocally(task);
    const isInConversation = Boolean(threadId) && threadId === MessageStore.threadId();
    const isInSight = isInConversation && !WorkspaceStore.isCompactLayout();
    const isInList = FocusedPerspectiveStore.current().drafts;
    if (!isInSight && !isInList) await this.composePopoutDraft(headerMessageId);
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
    const typed =
      whenTypedTextIsHere() ?? finishInput() ?? TypedAhead.end() ?? endForOtherWindows();
    if (typed) {
      // The window then asks again, and finds it in the drafts.
      void typed.catch(error => AppEnv.reportError(error)).then(done);
      return false;
    }
    const work: Promise<unknown>[] = [...this.sender.running()];
    for (const session of OpenSessions.all()) {
      const draft = session.draft();
      if (!draft) continue;
      if (draft.pristine && !AppEnv.isMainWindow()) {
        const { id, accountId, headerMessageId } = draft;
        if (isOpenInOtherWindow(headerMessageId)) continue;
        if (id) Actions.queueTask(new DestroyDraftTask({ accountId, messageIds: [id] }));
        else if (session.isWaiting) work.push(takeBackWaiting(headerMessageId));
      } else if (isUnsaved(session)) {
        work.push(session.changes.commitBeforeEnd());
      }
    }
    if (work.length === 0) return true;
    const longest = isBrowser() ? LONGEST_UNLOAD_WAIT_IN_BROWSER_MS : LONGEST_UNLOAD_WAIT_MS;
    const limit = new Promise(resolve => setTimeout(resolve, longest));
    void Promise.race([Promise.allSettled(work), limit]).then(() => {
      OpenSessions.forgetAll();
      setTimeout(done, BEFORE_UNLOAD_MS);
    });
    return false;
  }
}

export const DraftStore = new DraftStoreClass();

function isUnsaved({ changes }: DraftEditingSession): boolean {
  return changes.isDirty() || changes.isSaving();
}

/** Whoever pauses in the text has not finished it. */
function hasCaret(session: DraftEditingSession): boolean {
  return session.draft()?.bodyEditorState.isFocused ?? false;
}

/** One in the conversation goes by itself. */
function closeComposer(headerMessageId: string): void {
  if (AppEnv.isComposerWindow()) AppEnv.close();
  else if (isDraftPoppedOut(headerMessageId)) setDraftPoppedOut(headerMessageId, false);
}

/** On a telephone even a draft in the open conversation would be out of sight, below the other messages. */
function isAtHand(headerMessageId: string): boolean {
  return isInOpenConversation(headerMessageId) && !WorkspaceStore.isCompactLayout();
}

function isInOpenConversation(headerMessageId: string): boolean {
  return MessageStore.items().some(
    message => message.draft && message.headerMessageId === headerMessageId,
  );
}

/** Resolves when all that is typed belongs to its draft; undefined when it does. */
function finishInput(): Promise<unknown> | undefined {
  const unfinished = OpenSessions.all().filter(session => session.finishInput);
  if (unfinished.length === 0) return undefined;
  return Promise.all(
    unfinished.map(session => {
      const finish = session.finishInput!;
      session.finishInput = undefined;
      return finish();
    }),
  );
}

/** Whether the person can take the deletion of a draft back. Nobody else has what they have written. */
function offerBack(draft: Message | null | undefined): boolean {
  if (!draft || draft.pristine || typeof draft.body !== 'string') return false;
  const { accountId } = draft;
  Actions.queueUndoOnlyTask(new DestroyDraftTask({ accountId, draft: draft.clone() }));
  return true;
}

/** A draft that has just moved to another account gets its id there with the save that is under way. */
async function idAfterSave(
  session: DraftEditingSession | undefined,
  draft: Pick<Message, 'accountId' | 'headerMessageId'>,
): Promise<string | undefined> {
  await session?.changes.commit().catch(() => {});
  return (await DatabaseStore.findBy(Message, { ...draft, draft: true }))?.id;
}
