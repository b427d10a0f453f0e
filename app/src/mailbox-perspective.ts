import type { ReactNode } from 'react';
import { Actions } from './flux/actions';
import type { Account } from './flux/models/account';
import { Category } from './flux/models/category';
import { Label } from './flux/models/label';
import type { MutableQuerySubscription } from './flux/models/mutable-query-subscription';
import type { QueryResultSet } from './flux/models/query-result-set';
import { Thread } from './flux/models/thread';
import { UnreadQuerySubscription } from './flux/models/unread-query-subscription';
import { convertToModel, type ModelJSON } from './flux/models/utils/model-json';
import { AccountStore } from './flux/stores/account-store';
import { CategoryStore } from './flux/stores/category-store';
import { DatabaseStore } from './flux/stores/database-store';
import { FolderSyncProgressStore } from './flux/stores/folder-sync-progress-store';
import { ThreadCountsStore } from './flux/stores/thread-counts-store';
import { WorkspaceStore } from './flux/stores/workspace-store';
import type { Sheet } from './flux/stores/workspace/sheets';
import { ChangeStarredTask } from './flux/tasks/change-starred-task';
import { ChangeUnreadTask } from './flux/tasks/change-unread-task';
import type { Task } from './flux/tasks/task';
import * as TaskFactory from './flux/tasks/task-factory';
import { hub } from './global/hub';
import { localized } from './intl';
import { noThreads, starredThreads, threadsInCategories } from './perspectives/live-threads';
import { tasksForMovingBetween } from './perspectives/moving-threads';
import { placesOf } from './perspectives/places-of-thread';
import { tasksForRemovingFrom } from './perspectives/removing-threads';
import { threadIdOfRow } from './utils/message-row-ids';

/** Lists page through it. */
export type LiveThreads = MutableQuerySubscription<Thread, QueryResultSet<Thread>>;

/** As it is saved with the window, and handed to other windows. */
export interface PerspectiveJSON {
  readonly type: string;
  readonly accountIds: readonly string[];
  /** The JSON text of the categories. */
  readonly serializedCategories?: string;
  /** Saved without the person having chosen it. */
  readonly isProposal?: boolean;
}

type AccountsOrIds = Account | string | readonly (Account | string)[];

/**
 * What the main list shows and what people may do there: some accounts, and a kind such as folders or
 * starred mail. A value that never changes. Features derive kinds of their own from it.
 */
export class MailboxPerspective {
  readonly accountIds: readonly string[];
  readonly name?: string;
  readonly iconName?: string;
  /** Each is only there on the kind that it names. */
  readonly drafts?: true;
  readonly starred?: true;
  readonly unread?: true;
  /** Where a search began, and where the person goes back to. */
  readonly sourcePerspective?: MailboxPerspective;
  private sharedRole: string | null = null;

  static forNothing(): MailboxPerspective {
    return new EmptyMailboxPerspective([]);
  }

  static forDrafts(accountIds: readonly string[]): MailboxPerspective {
    return new DraftsMailboxPerspective(accountIds);
  }

  static forStarred(accountIds: readonly string[]): MailboxPerspective {
    return new StarredMailboxPerspective(accountIds);
  }

  static forCategory(category: Category | null | undefined): MailboxPerspective {
    return this.forCategories([category]);
  }

  static forCategories(categories: readonly (Category | null | undefined)[]): MailboxPerspective {
    const existing = categories.filter(category => category !== null && category !== undefined);
    return existing.length > 0 ? new CategoryMailboxPerspective(existing) : this.forNothing();
  }

  static forStandardCategories(
    accountsOrIds: AccountsOrIds,
    ...roles: readonly string[]
  ): MailboxPerspective {
    return this.forCategories(CategoryStore.getCategoriesWithRoles(accountsOrIds, ...roles));
  }

  /** Shows nothing until the folders are known. */
  static forInbox(accountsOrIds: AccountsOrIds): MailboxPerspective {
    return this.forStandardCategories(accountsOrIds, 'inbox');
  }

  /** Where people look for this conversation, of all places the inbox first, and what they sent last. */
  static forThread(thread: Thread): MailboxPerspective {
    const places = placesOf(thread);
    const place =
      places.find(({ role }) => role === 'inbox') ??
      places.find(({ role }) => role !== 'sent') ??
      places[0];
    return place ? this.forCategory(place) : this.forInbox(thread.accountId);
  }

  static forUnread(categories: readonly Category[]): MailboxPerspective {
    return categories.length > 0 ? new UnreadMailboxPerspective(categories) : this.forNothing();
  }

  /** Null when that fails. Kinds of features come back as the inbox of their accounts. */
  static fromJSON(json: PerspectiveJSON): MailboxPerspective | null {
    try {
      const { accountIds, serializedCategories, type } = json;
      const categories = () =>
        (JSON.parse(serializedCategories!) as ModelJSON[]).map(one =>
          convertToModel<Category>(one),
        );
      if (type === CategoryMailboxPerspective.name) return this.forCategories(categories());
      if (type === UnreadMailboxPerspective.name) return this.forUnread(categories());
      if (type === StarredMailboxPerspective.name) return this.forStarred(accountIds);
      if (type === DraftsMailboxPerspective.name) return this.forDrafts(accountIds);
      return this.forInbox(accountIds ?? []);
    } catch (error) {
      const { message } = error as Error;
      const cause = { cause: error };
      AppEnv.reportError(new Error(`Could not restore mailbox perspective: ${message}`, cause));
      return null;
    }
  }

  constructor(accountIds: readonly string[]) {
    const isId = (id: unknown): boolean => typeof id === 'string' || typeof id === 'number';
    if (!Array.isArray(accountIds) || !accountIds.every(isId)) {
      const { name } = this.constructor;
      throw new Error(`${name}: You must provide an array of string "accountIds"`);
    }
    this.accountIds = accountIds;
  }

  toJSON(): PerspectiveJSON {
    return { accountIds: this.accountIds, type: this.constructor.name };
  }

  isEqual(other: MailboxPerspective | null | undefined): boolean {
    return (
      other?.constructor === this.constructor &&
      other.name === this.name &&
      isSameList(other.accountIds, this.accountIds)
    );
  }

  isInbox(): boolean {
    return this.categoriesSharedRole() === 'inbox';
  }

  isSent(): boolean {
    return this.categoriesSharedRole() === 'sent';
  }

  isTrash(): boolean {
    return this.categoriesSharedRole() === 'trash';
  }

  isArchive(): boolean {
    return false;
  }

  /** What an empty list says. */
  emptyMessage(): ReactNode {
    return localized('No Messages');
  }

  categories(): readonly Category[] {
    return [];
  }

  /**
   * The folders and labels whose mail the person is looking at: what they archive or throw away is what lies
   * there. None where conversations are shown wherever they lie.
   */
  categoriesInView(): readonly Category[] {
    return this.categories();
  }

  /** Whether its folders and labels have the conversation. Lists of another kind are not asked. */
  hasThread(thread: Thread): boolean {
    const ids = idsOf(placesOf(thread));
    return this.categories().some(({ id }) => ids.includes(id));
  }

  /** The root sheet that shows it; nothing in windows without that sheet. */
  sheet(): Sheet | undefined {
    return WorkspaceStore.Sheet.Threads;
  }

  /** Whether mail that belongs here may still be missing. */
  hasSyncingCategories(): boolean {
    return this.accountIds.some(id => FolderSyncProgressStore.isSyncingAccount(id));
  }

  /** Null when its categories have different roles or none. */
  categoriesSharedRole(): string | null {
    return (this.sharedRole ||= Category.categoriesSharedRole(this.categories()));
  }

  /** The only one; null when there are more. */
  category(): Category | null {
    const [first, ...others] = this.categories();
    return first && others.length === 0 ? first : null;
  }

  /** A new live query, which its caller ends. Null for kinds that show no conversations. */
  threads(): LiveThreads | null {
    throw new Error('threads: Not implemented in base class.');
  }

  unreadCount(): number {
    return 0;
  }

  /** Whether conversations of these accounts can be dropped on it. */
  canReceiveThreadsFromAccountIds(accountIds: readonly string[] | null | undefined): boolean {
    return Boolean(accountIds?.length) && accountIds!.every(id => this.accountIds.includes(id));
  }

  /** Brings the conversations here. Rows of single messages stand for their conversation. */
  async receiveThreadIds(threadsOrIds: readonly (Thread | string)[]): Promise<void> {
    const conversations = new Set(
      threadsOrIds.map(one => (typeof one === 'string' ? threadIdOfRow(one) : one)),
    );
    const threads = await DatabaseStore.modelify(Thread, [...conversations]);
    const tasks = TaskFactory.tasksForThreadsByAccountId(threads, (own, accountId) =>
      this.actionsForReceivingThreads(own, accountId),
    );
    if (tasks.length > 0) Actions.queueTasks(tasks);
  }

  /** @param threads all of that account */
  actionsForReceivingThreads(_threads: readonly Thread[], _accountId: string): Task | Task[] {
    throw new Error('actionsForReceivingThreads: Not implemented in base class.');
  }

  /** Also true while the folders are being read, like the next one: what is asked for then waits. */
  canArchiveThreads(threads: readonly Thread[]): boolean {
    const inView = this.categoriesInView();
    if (inView.length > 0 && inView.every(category => category.isArchive())) return false;
    if (!CategoryStore.areFoldersKnown()) return true;
    return AccountStore.accountsForItems(threads).every(account => account.canArchiveThreads());
  }

  canTrashThreads(threads: readonly Thread[]): boolean {
    return this.canMoveThreadsTo(threads, 'trash');
  }

  canMoveThreadsTo(threads: readonly Thread[], role: string): boolean {
    if (Category.categoriesSharedRole(this.categoriesInView()) === role) return false;
    if (!CategoryStore.areFoldersKnown()) return true;
    return AccountStore.accountsForItems(threads).every(account =>
      CategoryStore.getCategoryByRole(account, role),
    );
  }

  /** What takes the conversations out of this list, for the caller to queue. */
  tasksForRemovingItems(threads: readonly Thread[], _source?: string): Task[] {
    if (!Array.isArray(threads)) {
      throw new Error('tasksForRemovingItems: you must pass an array of threads or thread ids');
    }
    return [];
  }
}

/** Before there is anything to show. */
class EmptyMailboxPerspective extends MailboxPerspective {
  override threads(): LiveThreads {
    return noThreads();
  }

  override hasSyncingCategories(): boolean {
    return AccountStore.accountIds().some(id => !FolderSyncProgressStore.isCategoryListSynced(id));
  }

  override canReceiveThreadsFromAccountIds(): boolean {
    return false;
  }
}

class DraftsMailboxPerspective extends MailboxPerspective {
  override readonly drafts = true;
  override readonly name = localized('Drafts');
  override readonly iconName = 'drafts.png';

  override threads(): null {
    return null;
  }

  /** What is still on its way to the servers. */
  override unreadCount(): number {
    const { OutboxStore } = hub();
    return this.accountIds.reduce((sum, id) => sum + OutboxStore.itemsForAccount(id).length, 0);
  }

  override canReceiveThreadsFromAccountIds(): boolean {
    return false;
  }

  override sheet(): Sheet | undefined {
    return WorkspaceStore.Sheet.Drafts;
  }
}

class StarredMailboxPerspective extends MailboxPerspective {
  override readonly starred = true;
  override readonly name = localized('Starred');
  override readonly iconName = 'starred.png';

  override threads(): LiveThreads {
    return starredThreads(this.accountIds);
  }

  override actionsForReceivingThreads(threads: readonly Thread[], accountId: string): Task {
    return new ChangeStarredTask({
      accountId,
      threads,
      starred: true,
      source: 'Dragged Into List',
    });
  }

  override tasksForRemovingItems(threads: readonly Thread[]): Task[] {
    return TaskFactory.tasksForInvertingStarred({ threads, source: 'Removed From List' });
  }
}

/** Folders or labels, of one account or of several. */
class CategoryMailboxPerspective extends MailboxPerspective {
  override readonly name: string;
  override readonly iconName: string;
  private readonly shown: readonly Category[];

  constructor(categories: readonly Category[]) {
    super([...new Set(categories.map(({ accountId }) => accountId))]);
    const [first] = categories;
    if (!first) {
      throw new Error('CategoryMailboxPerspective: You must provide at least one category.');
    }
    this.shown = categories;
    // Whoever snoozes first makes this folder, and its name may be one of ours.
    this.name = first.role === 'snoozed' ? localized('Snoozed') : first.shownName;
    this.iconName = `${first.role || (first instanceof Label ? 'label' : 'folder')}.png`;
  }

  override toJSON(): PerspectiveJSON {
    return { ...super.toJSON(), serializedCategories: JSON.stringify(this.shown) };
  }

  override isEqual(other: MailboxPerspective | null | undefined): boolean {
    return super.isEqual(other) && isSameList(idsOf(other!.categories()), idsOf(this.shown));
  }

  override isArchive(): boolean {
    return this.shown.every(category => category.isArchive());
  }

  override categories(): readonly Category[] {
    return this.shown;
  }

  override hasSyncingCategories(): boolean {
    return this.shown.some(category => {
      const { accountId } = category;
      // The server's labels are no mailboxes of their own: their mail comes with all the other mail.
      const folder =
        category instanceof Label ? CategoryStore.getAllMailCategory(accountId) : category;
      return folder !== null && FolderSyncProgressStore.isSyncingAccount(accountId, folder.path);
    });
  }

  override threads(): LiveThreads {
    return threadsInCategories(this);
  }

  override unreadCount(): number {
    const countOf = ({ id }: Category) => ThreadCountsStore.unreadCountForCategoryId(id) ?? 0;
    return this.shown.reduce((sum, category) => sum + countOf(category), 0);
  }

  override canReceiveThreadsFromAccountIds(accountIds: readonly string[] | null | undefined) {
    // Nobody would be asked until when the conversation is to wait, and nothing would ever wake it.
    const isClosed = (category: Category) =>
      category.isLockedCategory() || category.role === 'snoozed';
    return super.canReceiveThreadsFromAccountIds(accountIds) && !this.shown.some(isClosed);
  }

  override actionsForReceivingThreads(threads: readonly Thread[], accountId: string): Task[] {
    return tasksForMovingBetween(hub().FocusedPerspectiveStore.current(), this, {
      threads,
      accountId,
    });
  }

  override tasksForRemovingItems(threads: readonly Thread[], source = 'Removed from list'): Task[] {
    return tasksForRemovingFrom(this, threads, source);
  }
}

/** The unread mail of folders or labels. */
class UnreadMailboxPerspective extends CategoryMailboxPerspective {
  override readonly unread = true;
  override readonly name = localized('Unread');
  override readonly iconName = 'unread.png';

  override threads(): LiveThreads {
    return new UnreadQuerySubscription(idsOf(this.categories()));
  }

  override unreadCount(): number {
    return 0;
  }

  override actionsForReceivingThreads(threads: readonly Thread[], accountId: string): Task[] {
    return [
      ...super.actionsForReceivingThreads(threads, accountId),
      new ChangeUnreadTask({ threads, unread: true, source: 'Dragged Into List' }),
    ];
  }

  override tasksForRemovingItems(threads: readonly Thread[], source?: string): Task[] {
    return [
      ...super.tasksForRemovingItems(threads, source),
      ...TaskFactory.tasksForSettingUnread({
        threads,
        unread: false,
        source: source ?? 'Removed From List',
      }),
    ];
  }
}

const idsOf = (categories: readonly Category[]) => categories.map(({ id }) => id);

function isSameList(one: readonly string[], other: readonly string[]): boolean {
  return one.length === other.length && one.every((value, index) => value === other[index]);
}
