/*
 * Shows an invitation file as a time, a conflict count and answer buttons. The file's text is
 * loaded and parsed into state, and that state then starts the watch for conflicts, so the row
 * fills in steps: a general title first, then the time, then the conflicts. Answers appear only
 * for a request in which invitationTo finds something for the message's account.
 */
import {
  arrivingICSAttachment,
  DateUtils,
  invitationTo,
  localized,
  readInvitation,
  watchConflicts,
  type File,
  type Invitation,
  type Message,
} from 'quenby-exports';
import { useEffect, useState } from 'react';
import { InviteAnswers } from './invite-answers';

interface ThreadListEventModuleProps {
  readonly file: File;
  readonly message: Message;
}

/** An invitation in a row of the list: when it is, what else is then, and the answers to it. */
export function ThreadListEventModule({ file, message }: ThreadListEventModuleProps) {
  const invitation = useInvitationFile(file);
  const conflicts = useConflicts(invitation);
  // A cancelled meeting names its guests too, and waits for no answer.
  const own = invitation?.method === 'request' ? invitationTo(message.accountId, invitation) : null;
  return (
    <div className="thread-event-module" onClick={event => event.stopPropagation()}>
      <div className="thread-event-time">
        {invitation ? timeOf(invitation) : localized('Calendar invitation')}
      </div>
      {conflicts !== null && (
        <div className={`thread-event-conflicts ${conflicts > 0 ? 'warning' : ''}`}>
          {conflictText(conflicts)}
        </div>
      )}
      {own && <InviteAnswers message={message} invitation={own} />}
    </div>
  );
}

function useInvitationFile(file: File): Invitation | null {
  const [invitation, setInvitation] = useState<Invitation | null>(null);
  useEffect(() => {
    // Belongs to this one run of the effect. Unmounting or another file id aborts it, so that the
    // load for the former file is told to end.
    const end = new AbortController();
    void arrivingICSAttachment(file, end.signal).then(text => {
      // A null text leaves the state as it is, and a row without an invitation keeps its general
      // title.
      if (text !== null) setInvitation(readOrNothing(text));
    });
    return () => end.abort();
  }, [file.id]);
  return invitation;
}

/** What the message says about a text that is no invitation remains. */
function readOrNothing(text: string): Invitation | null {
  try {
    return readInvitation(text);
  } catch {
    return null;
  }
}

function useConflicts(invitation: Invitation | null): number | null {
  const [conflicts, setConflicts] = useState<number | null>(null);
  // What watchConflicts returns becomes the cleanup of the effect, so the former watch ends before
  // one for another invitation begins. Until it first reports, conflicts stays null and no
  // conflict line is drawn.
  useEffect(
    () => (invitation ? watchConflicts(invitation, setConflicts) : undefined),
    [invitation],
  );
  return conflicts;
}

function conflictText(count: number): string {
  if (count === 0) return localized('No conflicts');
  return count === 1 ? localized('1 conflict') : localized('%@ conflicts', count);
}

function timeOf({ date }: Invitation): string {
  // The invitation counts in seconds, Date in milliseconds.
  const [start, end] = [new Date(date.start * 1000), new Date(date.end * 1000)];
  // The midnight after the last day belongs to no day of the event.
  const last = new Date(date.end * 1000 - 1);
  // From midnight on 3 May to midnight on 4 May, last is 23:59:59.999 on 3 May, which makes it one
  // day. An event without length has last before start, and the first test catches that.
  const isOneDay = last <= start || last.toDateString() === start.toDateString();
  if (date.isAllDay) return isOneDay ? day.format(start) : day.formatRange(start, last);
  return isOneDay ? formatRange(start, end) : `${formatRange(start)} - ${formatRange(end)}`;
}

const day = new DateUtils.LocalDateFormat({
  weekday: 'short',
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
});
const time = new DateUtils.LocalDateFormat({
  hour: '2-digit',
  minute: '2-digit',
});
const timeText = (date: Date) =>
  DateUtils.uses24HourClock() ? DateUtils.format(date, 'HH:mm') : time.format(date);

/**
 * The end is written as a time without its day, so a caller passes it only when both lie on the
 * same day. For longer events timeOf calls this once for each end.
 */
export function formatRange(start: Date, end?: Date | null): string {
  const beginning = `${day.format(start)} ${timeText(start)}`;
  return end ? `${beginning} - ${timeText(end)}` : beginning;
}
