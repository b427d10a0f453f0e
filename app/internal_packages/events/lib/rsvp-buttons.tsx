import { RetinaImg } from 'quenby-component-kit';
import {
  Actions,
  CalendarUtils,
  EventRSVPTask,
  INVITATION_ANSWERS,
  localized,
  TaskQueue,
  type Invitation,
  type Message,
  type RSVPStatus,
} from 'quenby-exports';
import { useEffect, useState } from 'react';

interface RSVPButtonsProps {
  readonly message: Message;
  readonly invitation: Invitation;
}

/** Nothing for somebody who was not invited under an address of this account. */
export function RSVPButtons({ message, invitation }: RSVPButtonsProps) {
  const [inFlight, setInFlight] = useState<RSVPStatus | null>(null);
  const noted = message.metadataForPluginId<NotedAnswer>('event-rsvp');
  const current = answerOf(message, invitation, noted);
  // The answer is on its way until the message or the calendar says something new.
  useEffect(() => setInFlight(null), [noted?.time, invitation.ics]);
  if (current === null) return null;

  const send = (status: RSVPStatus) => {
    if (inFlight) return;
    const task = replyTo(message, invitation, status);
    if (!task) return;
    setInFlight(status);
    Actions.queueTask(task);
    // The person has been told, and may try again.
    void TaskQueue.waitForPerformRemote(task).then(({ error }) => error && setInFlight(null));
  };
  return (
    <div className="event-actions" role="group" aria-label={localized('Your answer')}>
      {INVITATION_ANSWERS.map(({ status, label }) => (
        <button
          key={status}
          type="button"
          className={`btn btn-large btn-rsvp ${status} ${current === status ? 'selected' : ''}`}
          aria-pressed={current === status}
          onClick={() => send(status)}
        >
          {inFlight === status && current !== status ? (
            <RetinaImg
              name="sending-spinner.gif"
              style={{ width: 18 }}
              mode={RetinaImg.Mode.ContentPreserve}
            />
          ) : (
            label
          )}
        </button>
      ))}
    </div>
  );
}

interface NotedAnswer {
  readonly status: string;
  /** In milliseconds since 1970. */
  readonly time: number;
}

/** An answer just given counts at once; a newer invitation asks again. */
function answerOf(
  { accountId }: Message,
  { event, isUpdate }: Invitation,
  noted: NotedAnswer | null,
): string | null {
  const self = CalendarUtils.selfParticipant(event, accountId);
  if (!self) return null;
  const stamp = event.component.getFirstPropertyValue('dtstamp');
  const written = stamp && typeof stamp === 'object' && 'toJSDate' in stamp ? stamp.toJSDate() : 0;
  if (noted && noted.time > Number(written)) return noted.status;
  // Some organizers' programs write the former answer into it.
  return isUpdate ? '' : self.status;
}

function replyTo(
  { id: messageId, accountId }: Message,
  { event, ics }: Invitation,
  icsRSVPStatus: RSVPStatus,
): EventRSVPTask | null {
  const to = CalendarUtils.organizerEmail(event);
  if (!to) {
    void AppEnv.showErrorDialog(
      localized(
        "Sorry, this event does not have an organizer or the organizer's address is not a valid email address: %@",
        event.organizer || '(none)',
      ),
    );
    return null;
  }
  try {
    const reply = { accountId, messageId, icsOriginalData: ics, icsRSVPStatus, to };
    return EventRSVPTask.forReplying(reply);
  } catch (error) {
    console.warn(`EventHeader: Could not build RSVP reply: ${(error as Error).message}`);
    void AppEnv.showErrorDialog(
      localized(
        "Sorry, we couldn't find your email address in this event's attendee list, so an RSVP reply could not be sent.",
      ),
    );
    return null;
  }
}
