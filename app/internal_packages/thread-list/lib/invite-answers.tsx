import {
  Actions,
  CalendarUtils,
  EventRSVPTask,
  givenAnswer,
  INVITATION_ANSWERS,
  localized,
  TaskQueue,
  type Invitation,
  type Message,
  type RSVPStatus,
} from 'quenby-exports';
import { useEffect, useState, type MouseEvent } from 'react';

interface InviteAnswersProps {
  readonly message: Message;
  readonly invitation: Invitation;
}

/** One button that opens into the three answers. */
export function InviteAnswers({ message, invitation }: InviteAnswersProps) {
  const [isOpen, setOpen] = useState(false);
  const [sent, setSent] = useState<RSVPStatus | null>(null);
  const press = (action: () => void) => (event: MouseEvent) => {
    event.stopPropagation();
    action();
  };
  const noted = message.metadataForPluginId<{ readonly time: number }>('event-rsvp');
  // From then on the message tells the answer, also one that was given in the conversation.
  useEffect(() => setSent(null), [noted?.time]);
  const given = sent ?? givenAnswer(message, invitation);
  const answer = (status: RSVPStatus) => {
    const task = status === given ? null : replyTo(message, invitation, status);
    if (!task) return;
    setSent(status);
    setOpen(false);
    Actions.queueTask(task);
    // The person has been told, and may try again.
    void TaskQueue.waitForPerformRemote(task).then(({ error }) => error && setSent(null));
  };
  if (!isOpen) {
    return (
      // The keyboard answers in the conversation, and leaves the list with a single Tab.
      <button
        type="button"
        className="btn btn-small"
        tabIndex={-1}
        onClick={press(() => setOpen(true))}
      >
        {localized('RSVP')}
      </button>
    );
  }
  return (
    <div className="thread-event-answers">
      {INVITATION_ANSWERS.map(({ status, label }) => (
        <button
          key={status}
          type="button"
          tabIndex={-1}
          className={`btn btn-small ${status === given ? 'btn-disabled' : ''}`}
          onClick={press(() => answer(status))}
        >
          {label}
        </button>
      ))}
    </div>
  );
}

function replyTo(
  { id: messageId, accountId }: Message,
  { event, ics }: Invitation,
  icsRSVPStatus: RSVPStatus,
): EventRSVPTask | null {
  const to = CalendarUtils.organizerEmail(event);
  if (!to) return null;
  try {
    const reply = { accountId, messageId, icsOriginalData: ics, icsRSVPStatus, to };
    return EventRSVPTask.forReplying(reply);
  } catch (error) {
    const { message } = error as Error;
    console.warn(`ThreadListEventModule: could not build RSVP reply: ${message}`);
    return null;
  }
}
