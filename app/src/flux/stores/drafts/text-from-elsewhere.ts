import { Actions } from '../../actions';
import type { Message } from '../../models/message';
import { draftStorage } from './draft-storage';
import { savingBeside } from './saving-beside';

/** Saves come back from the sync engine, some of them after a newer one has begun. */
const REMEMBERED = 10;

/** The texts of a draft that a window has shown or saved. Any other was written elsewhere. */
export class KnownTexts {
  private readonly texts: string[] = [];

  add(text: string): void {
    if (!this.has(text)) this.texts.push(text);
    if (this.texts.length > REMEMBERED) this.texts.shift();
  }

  has(text: string): boolean {
    return this.texts.includes(text);
  }
}

/**
 * Makes a draft of its own of what another computer has written, while somebody goes on here with an
 * older text: the next save of that would take its place everywhere.
 *
 * @returns the new draft, when views can show it
 */
export async function keepBeside(saved: Message, headerMessageId?: string): Promise<Message> {
  const task = savingBeside(saved, headerMessageId);
  Actions.queueTask(task);
  await draftStorage.show(task);
  return task.draft;
}
