import { isOrganizedBy } from '../dav/invitations';
import type { ObjectChange } from '../dav/object-changes';
import type { Engine } from '../engine';
import type { EventJSON, TaskJSON } from '../model-json';

/** A change to the calendar of which others may have to hear. */
export interface MeetingChange extends TaskJSON {
  /** As the client has written them. */
  readonly letters?: readonly TaskJSON[];
  readonly event?: Partial<EventJSON> | null;
}

const CLASSES = ['SendEventInviteTask', 'EventRSVPTask'];

/** The tasks that tell guests or the organizer. Other calendars may have copies, which say nothing of this change. */
export function lettersOf(
  { id, aid, letters = [], event }: MeetingChange,
  [change]: readonly ObjectChange[],
): TaskJSON[] {
  const calendarId = change?.collection.id ?? event?.cid;
  // A browser may have queued the change, and must not get anything else done by way of it.
  const isLetter = (task: TaskJSON) => CLASSES.includes(task.__cls) && task.id.startsWith(`${id}-`);
  return letters.filter(isLetter).map(letter => ({ ...letter, aid, calendarId }));
}

/** With what a calendar server has to know that writes to guests itself. */
export function withNews(
  { letters }: MeetingChange,
  { account }: Pick<Engine, 'account'>,
  changes: readonly ObjectChange[],
): ObjectChange[] {
  const isOwnMeeting = ({ text, before, collection }: ObjectChange) => {
    const hasGuests = [text, before].some(ics => /^ATTENDEE/im.test(ics ?? ''));
    try {
      const ics = text ?? before ?? '';
      return hasGuests && !collection.isOthers && isOrganizedBy(account.ownAddresses, ics);
    } catch {
      // A text that nobody can read can still be deleted.
      return false;
    }
  };
  return changes.map(change =>
    letters && isOwnMeeting(change) ? { ...change, tellsGuests: letters.length > 0 } : change,
  );
}

/** What the change's row keeps of them: the client waits for what is still to be sent. */
export const namesOfLetters = ({ letters }: MeetingChange) => letters?.map(({ id }) => ({ id }));
