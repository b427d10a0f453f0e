import { localized } from '../../intl';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { Category } from '../models/category';
import { Folder } from '../models/folder';
import type { Thread } from '../models/thread';
import { FolderNamesHiddenByDefault } from '../stores/shown-messages';
import { ChangeMailTask, type MailToChange } from './change-mail-task';

const attributes = {
  ...ChangeMailTask.attributes,
  /** Where everything came from, so that it can go back. */
  previousFolder: Attributes.Obj<Folder>({ modelKey: 'previousFolder', itemClass: Folder }),
  /** The person has not seen the mail in that folder's list, but in a search, say. */
  isPreviousGuessed: Attributes.Boolean({ modelKey: 'isPreviousGuessed' }),
  folder: Attributes.Obj<Folder>({ modelKey: 'folder', itemClass: Folder }),
  /**
   * What has left the previous folder by the time of the move stays where it is. The finished task names only
   * the conversations of which something was moved.
   */
  onlyFromPrevious: Attributes.Boolean({ modelKey: 'onlyFromPrevious' }),
};

export interface ChangeFolderTask extends MembersOf<typeof attributes> {}

/** Moves conversations or messages into a folder. */
export class ChangeFolderTask extends ChangeMailTask {
  static override attributes = attributes;

  constructor(data: object = {}) {
    super(data);
    const { folder } = this;
    if (folder && !(folder instanceof Folder)) {
      throw new Error(
        `ChangeFolderTask: You must provide a single folder. Got ${typeof folder}: ${JSON.stringify(folder)}`,
      );
    }
    if (this.previousFolder) return;
    const [previousFolder, ...others] = foldersLeft(data, folder);
    if (previousFolder && others.length === 0) {
      this.previousFolder = previousFolder;
      this.isPreviousGuessed = true;
    } else this.canBeUndone = false;
  }

  override label(): string {
    const { folder } = this;
    return folder ? localized('Moving to %@', folder.shownName) : localized('Moving to folder');
  }

  override description(): string {
    const { taskDescription, threadIds, messageIds, folder } = this;
    if (taskDescription) return taskDescription;
    if (threadIds.length > 1) {
      return localized('Moved %@ threads to %@', threadIds.length, folder.shownName);
    }
    if (messageIds.length > 1) {
      return localized('Moved %@ messages to %@', messageIds.length, folder.shownName);
    }
    return localized('Moved to %@', folder.shownName);
  }

  override willBeQueued(): void {
    const { folder, threadIds, messageIds } = this;
    if (!folder) throw new Error('Must specify a `folder`');
    if (threadIds.length > 0 && messageIds.length > 0) {
      throw new Error('ChangeFolderTask: You can move `threads` or `messages` but not both');
    }
    if (threadIds.length === 0 && messageIds.length === 0) {
      throw new Error(
        'ChangeFolderTask: You must provide a `threads` or `messages` Array of models or IDs.',
      );
    }
  }

  override createUndoTask(): this {
    const task = super.createUndoTask();
    task.folder = this.previousFolder;
    task.previousFolder = this.folder;
    return task;
  }
}

/**
 * Where a conversation goes back to. Spam and deleted mail of it are only shown where nothing else of it is,
 * and what was sent stays in its folder unless there is nothing else to move.
 */
export function folderLeft(
  { folders = [] }: Pick<Thread, 'folders'>,
  target: Category | undefined,
): Folder | undefined {
  const others = folders.filter(({ role }) => !FolderNamesHiddenByDefault.includes(role));
  const shown = others.length > 0 ? others : folders;
  const received = shown.filter(({ role }) => role !== 'sent');
  const moving = received.length > 0 ? received : shown;
  const left = moving.filter(({ id }) => id !== target?.id);
  // The engine leaves what was filed where it is, unless it is said to be taken from there.
  // At Gmail everything lies among all mail, too.
  return left.find(({ role }) => role && role !== 'all') ?? left[0] ?? moving[0];
}

/** Every folder that something leaves, once. */
function foldersLeft(
  { threads = [], messages = [] }: MailToChange,
  target: Folder | undefined,
): Folder[] {
  const left = [
    ...threads.map(thread => folderLeft(thread, target)),
    ...messages.map(({ folder }) => folder),
  ];
  return [...new Map(left.flatMap(folder => (folder ? [[folder.id, folder]] : []))).values()];
}
