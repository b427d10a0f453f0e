import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import { digestOfText, lateTextId } from '../../models/utils/late-text-id';
import { draftStorage } from './draft-storage';
import { savingBeside } from './saving-beside';

/** For an hour of writing in a browser without a connection: the service still has what was saved before that. */
const REMEMBERED = 300;

/** The texts of a draft that a window has shown or saved. Any other was written elsewhere. */
export class KnownTexts {
  private readonly known: string[] = [];

  add(text: string): void {
    this.addDigests([digestOfText(text)]);
  }

  /** Those of another window or an earlier run, from a save that is still to be delivered. */
  addDigests(digests: readonly string[]): void {
    this.known.push(...digests.filter(digest => !this.known.includes(digest)));
    this.known.splice(0, this.known.length - REMEMBERED);
  }

  has(text: string): boolean {
    return this.known.includes(digestOfText(text));
  }

  digests(): string[] {
    return [...this.known];
  }
}

/**
 * Makes a draft of its own of what another computer has written, while somebody goes on here with an
 * older text: the next save of that would take its place everywhere. The sync engine may have found it too.
 *
 * @param madeOf a text that the sync engine has made such a draft of already, and in whose place this one comes
 * @returns the new draft, when views can show it
 */
export async function keepBeside(saved: Message, madeOf?: string): Promise<Message> {
  const task = savingBeside(saved, lateTextId(saved.headerMessageId, madeOf ?? saved.body ?? ''));
  // Somebody may have gone on in it already.
  task.knownTexts = madeOf === undefined ? [] : [digestOfText(madeOf)];
  Actions.queueTask(task);
  await draftStorage.show(task);
  return task.draft;
}
