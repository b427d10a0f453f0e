import type { ReactElement } from 'react';
import type { Point } from 'slate';
import type { OccurrenceIdentity } from '../calendar/occurrences';
import { announcement, type Announcement } from './announcement';
import type { Account } from './models/account';
import type { Category } from './models/category';
import type { Contact } from './models/contact';
import type { File } from './models/file';
import type { Message } from './models/message';
import type { Model } from './models/model';
import type { Thread } from './models/thread';
import type { MailRule } from '../mail-rules/mail-rule';
import type { MailboxPerspective } from '../mailbox-perspective';
import type { Location } from '../registries/component-registry';
import type { ReplyBehavior, ReplyType } from './stores/draft-factory';
import type { AnswerContext } from './stores/drafts/answered-message';
import type { Signature } from './stores/signature-store';
import type { Sheet } from './stores/workspace/sheets';
import type { DeliveryFailure } from './tasks/delivery-failure';
import type { Task } from './tasks/task';

/**
 * How far a call travels: "window" stays where it is made, "global" also reaches every other window,
 * and "main" the main window. The action bridge carries it.
 */
export type ActionScope = 'window' | 'global' | 'main';

/** Something that the person or a feature wants, by name. Whoever is in charge listens to it. */
export interface Action<Args extends any[] = any[]> extends Announcement<Args> {
  readonly actionName: string;
  readonly scope: ActionScope;
  /** All listeners have been called when the call returns. */
  readonly sync: true;
  /** Set by the action bridge while it repeats a call from another window. */
  firing?: boolean;
}

/** Its arguments travel as JSON, in which models and tasks keep their class. */
const mainWindowActions = ofScope('main', {
  queueTask: action<[task: Task]>(),
  queueTasks: action<[tasks: readonly Task[]]>(),
  cancelTask: action<[taskOrId: Task | string]>(),
  /** Its effect has been made by other means; it is only there to be undone. */
  queueUndoOnlyTask: action<[task: Task]>(),
  /** The person can still take it back, and the window closes. */
  composerWindowSentDraft: action<[headerMessageId: string]>(),
  /** Nobody is just writing the draft in that window. */
  tellOfPause: action<[headerMessageId: string, windowKey: string]>(),
  draftDeliverySucceeded: action<[draft: { headerMessageId: string; accountId: string }]>(),
  draftDeliveryFailed: action<[failure: FailedDelivery]>(),
  fetchBodies: action<[messages: readonly Message[]]>(),
  /** Their files are to be on this computer before those of other mail, and first of all one that was clicked on. */
  fetchFilesOf:
    action<[messages: readonly Pick<Message, 'id' | 'accountId'>[], clickedId?: string]>(),
  /** Mail may have come there that nobody has told of. */
  lookAtFolders: action<[folders: readonly Category[]]>(),
  /** Somebody is there to sort new mail, and also what could not be sorted last time. */
  awaitNews: action(),
  mailRulesHaveRun: action<[messages: readonly Message[]]>(),

  addMailRule: action<[properties: Partial<MailRule>]>(),
  reorderMailRule: action<[ruleId: string, newIndex: number]>(),
  updateMailRule: action<[ruleId: string, properties: Partial<MailRule>]>(),
  deleteMailRule: action<[ruleId: string]>(),
  disableMailRule: action<[ruleId: string, reason: string]>(),
  startReprocessingMailRules: action<[accountId: string]>(),
  stopReprocessingMailRules: action<[accountId: string]>(),
});

/** Their arguments travel as JSON too. */
const globalActions = ofScope('global', {
  downloadStateChanged: action(),
  openPreferences: action(),
  switchPreferencesTab: action<[tabId: string, options?: { accountId?: string }]>(),
  focusThreadMainWindow: action<[thread: Thread]>(),
  /** A sync engine has not told of everything that it has changed. */
  readMailAgain: action(),
  /** The draft is to leave, but not while somebody writes it. */
  askForPause: action<[headerMessageId: string]>(),
});

const windowActions = ofScope('window', {
  logoutQuenbyIdentity: action(),

  removeAccount: action<[accountId: string]>(),
  updateAccount: action<[accountId: string, fields: Partial<Account>]>(),
  reorderAccount: action<[accountId: string, newIndex: number]>(),
  updateContainerFolderDefault: action<[path: string]>(),

  selectRootSheet: action<[sheet: Sheet]>(),
  toggleWorkspaceLocationHidden: action<[location: Location]>(),
  setCursorPosition: action<[cursor: { collection: string; item: Model | null }]>(),
  setFocus: action<[focus: { collection: string; item: Model | null; usingClick?: boolean }]>(),
  focusMailboxPerspective: action<[perspective: MailboxPerspective | null]>(),
  focusDefaultMailboxPerspectiveForAccounts:
    action<
      [accountsOrIds: readonly (Account | string)[], options?: { sidebarAccountIds?: string[] }]
    >(),
  ensureCategoryIsFocused: action<[role: string, accountIds: string | readonly string[]]>(),

  toggleMessageIdExpanded: action<[messageId: string]>(),
  toggleHiddenMessages: action(),
  toggleAllMessagesExpanded: action(),
  printThread: action<[thread: Thread, html: string]>(),
  /** Its window works in the mailbox in view when none is given. */
  popoutThread: action<[thread: Thread, mailbox?: MailboxPerspective]>(),

  sendQuickReply: action<[to: { thread: Thread; message: Message }, body: string]>(),
  composeReply: action<[reply: ReplyRequest]>(),
  composeForward: action<[forward: AnswerRequest]>(),
  composeAndSendForward: action<[forward: SendForwardRequest]>(),
  composePopoutDraft: action<[headerMessageId: string, options?: ComposerOptions]>(),
  composeNewBlankDraft: action(),
  composeNewDraftToRecipient: action<[contact: Contact]>(),
  /** For a `mailto:` link of a letter: the draft comes from whom the letter was written to. */
  composeForLinkOf: action<[message: Message, link: string]>(),
  sendDraft: action<[headerMessageId: string, options?: { delay?: number; actionKey?: string }]>(),
  destroyDraft: action<[draft: DraftReference]>(),

  RSVPEvent: action(),
  getFullContactDetails: action(),
  focusContact: action<[contact: Contact]>(),
  setCollapsedSidebarItem: action<[itemName: string, isCollapsed: boolean]>(),

  addAttachment: action<[attachment: NewAttachment]>(),
  selectAttachment: action<[draft: { headerMessageId: string }]>(),
  removeAttachment: action<[headerMessageId: string, file: File]>(),
  fetchAndOpenFile: action<[file: File]>(),
  fetchAndSaveFile: action<[file: File]>(),
  fetchAndSaveAllFiles: action<[files: readonly File[]]>(),
  fetchFile: action<[file: File]>(),
  fetchAndPreviewFile: action<[file: File]>(),

  popSheet: action(),
  popToRootSheet: action(),
  pushSheet: action<[sheet: Sheet]>(),

  openPopover: action<[element: ReactElement, options: PopoverOptions]>(),
  closePopover: action<[whenClosed?: () => void]>(),
  openModal:
    action<
      [modal: { component: ReactElement; height?: number; width?: number }, whenOpen?: () => void]
    >(),
  closeModal: action<[whenClosed?: () => void]>(),
  draftParticipantsChanged:
    action<
      [draftId: string, changed: Partial<Pick<Message, 'to' | 'cc' | 'bcc' | 'from' | 'replyTo'>>]
    >(),

  /** Empty text when finding starts, null when it ends. */
  findInThread: action<[text: string | null]>(),
  nextSearchResult: action(),
  previousSearchResult: action(),

  upsertSignature: action<[signature: Signature, signatureId: string]>(),
  removeSignature: action<[signature: Signature]>(),
  selectSignature: action<[signatureId: string]>(),
  /** Makes the selected signature the default of this address, or no longer. */
  toggleAccount: action<[emailAddress: string]>(),

  expandSyncState: action(),
  /** A filter only finds what the mailbox in view shows. */
  searchQuerySubmitted: action<[query: string, options?: { readonly isFilter?: boolean }]>(),
  searchQueryChanged: action<[query: string]>(),
  searchCompleted: action(),

  createAccountGroup: action<[group: { name: string; accountIds: readonly string[] }]>(),
  updateAccountGroup: action<[change: AccountGroupChange]>(),
  deleteAccountGroup: action<[group: { id: string }]>(),
  reorderAccountGroup: action<[move: { id: string; newIdx: number }]>(),

  focusCalendarEvent: action<[event: OccurrenceIdentity]>(),

  insertTemplateId: action<[use: { templateId: string; headerMessageId: string }]>(),
  createTemplate:
    action<[template: { headerMessageId?: string; name?: string; contents?: string }]>(),
  showTemplates: action(),
  deleteTemplate: action<[name: string]>(),
  renameTemplate: action<[name: string, newName: string]>(),
});

/** Every action by its name, and the lists of each scope in the order of declaration. */
export const Actions = {
  ...mainWindowActions,
  ...globalActions,
  ...windowActions,
  mainWindowActions: listOf(mainWindowActions),
  globalActions: listOf(globalActions),
  windowActions: listOf(windowActions),
};

/** A draft serves. */
export interface DraftReference extends Pick<Message, 'id' | 'accountId' | 'headerMessageId'> {
  /** False: somebody has written in it. */
  readonly pristine?: boolean;
}

export interface FailedDelivery extends DeliveryFailure {
  readonly headerMessageId: string;
  readonly threadId?: string;
}

export interface ComposerOptions {
  readonly newDraft?: boolean;
  /** Another window keeps what the person types for it. */
  readonly isTypedAhead?: boolean;
  /** Why the draft is back although it was sent. */
  readonly errorMessage?: string;
  readonly errorDetail?: string;
  /** Where the person is in its text. */
  readonly caret?: Point;
}

export interface AnswerRequest extends AnswerContext {
  /** Whether it gets a window of its own. */
  readonly popout?: boolean;
}

export interface ReplyRequest extends AnswerRequest {
  readonly type: ReplyType;
  readonly behavior?: ReplyBehavior;
}

/** What a mail rule forwards, without a composer. */
export interface SendForwardRequest extends AnswerContext {
  readonly to: readonly Contact[];
  /** Called when it is on its way, or the person has been told why it isn't. */
  readonly whenOver?: () => void;
}

interface NewAttachment {
  readonly headerMessageId: string;
  /** Of a picture that was pasted, it is known a moment later. */
  readonly filePath: string | Promise<string>;
  readonly inline?: boolean;
  readonly contentId?: string;
  readonly onCreated?: (file: File) => void;
}

export interface PopoverOptions {
  readonly originRect: DOMRect | { top: number; left: number; width: number; height: number };
  readonly direction: 'up' | 'down' | 'left' | 'right';
  readonly fallbackDirection?: 'up' | 'down' | 'left' | 'right';
  readonly closeOnAppBlur?: boolean;
  readonly callback?: () => void;
}

interface AccountGroupChange {
  readonly id: string;
  readonly name?: string;
  readonly accountIds?: readonly string[];
  readonly color?: string;
  readonly displayStyle?: string;
}

function action<Args extends any[] = []>(): Action<Args> {
  return announcement<Args>() as Action<Args>;
}

/** Gives the actions their names and their scope. */
function ofScope<Table extends Record<string, Action>>(scope: ActionScope, actions: Table): Table {
  for (const [actionName, declared] of Object.entries(actions)) {
    Object.assign(declared, { actionName, scope, sync: true });
  }
  return actions;
}

function listOf(actions: Record<string, Action>): readonly Action[] {
  return Object.values(actions);
}
