import { hub } from '../../global/hub';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { ModelJSON } from '../models/utils/model-json';
import { messageIdOfLetter } from '../stores/drafts/colleagues-drafts';
import { EventRSVPTask } from './event-rsvp-task';
import type { SendEventInviteTask } from './send-event-invite-task';
import { Task } from './task';

type Letter = SendEventInviteTask | EventRSVPTask;

const attributes = {
  ...Task.attributes,
  /** Whole tasks. The engine begins them once the server has the change; its rows only name them. */
  letters: Attributes.Obj<readonly ModelJSON[] | undefined>({ modelKey: 'letters' }),
  /** In milliseconds since 1970. */
  queuedAt: Attributes.Number({ modelKey: 'queuedAt' }),
};

export interface MeetingChangeTask extends MembersOf<typeof attributes> {}

/**
 * The base of the tasks that change events of which others may have to hear. It brings the letters along, since no
 * window may be there any more when the server has the change.
 */
export abstract class MeetingChangeTask extends Task {
  static override attributes = attributes;

  /** What guests or the organizer have to hear. */
  protected abstract writeLetters(): readonly Letter[];

  /** Only now, also for what is done once more: programs of guests believe the latest text. */
  override willBeQueued(): void {
    this.letters = this.namedLetters().map(letter => letter.toJSON());
    this.queuedAt = Date.now();
  }

  /** By these names the engine knows what a letter is about, and sends it once, whoever asks. */
  private namedLetters(): readonly Letter[] {
    return this.writeLetters().map((letter, index) => {
      const name = letter instanceof EventRSVPTask ? 'answer' : `letter${index || ''}`;
      const { undoneTaskId } = this;
      const id = `${this.id}-${name}`;
      letter.senderName ||= hub().AccountStore.accountForId(this.accountId)?.name ?? '';
      return Object.assign(letter, { id, letterId: messageIdOfLetter(id), undoneTaskId });
    });
  }
}
