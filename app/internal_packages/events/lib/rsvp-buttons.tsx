import { RetinaImg } from 'quenby-component-kit';
import { fromQuery } from 'quenby-observables';
import {
  AccountStore,
  Actions,
  Calendar,
  CalendarUtils,
  DatabaseStore,
  EventRSVPTask,
  givenAnswer,
  INVITATION_ANSWERS,
  invitationTo,
  KestovaMailboxes,
  localized,
  Platform,
  TaskQueue,
  type Invitation,
  type Message,
  type RSVPStatus,
} from 'quenby-exports';
import { useEffect, useMemo, useState } from 'react';

interface RSVPButtonsProps {
  readonly message: Message;
  readonly invitation: Invitation;
}

/** Nothing for somebody who has nothing to answer. */
export function RSVPButtons({ message, invitation }: RSVPButtonsProps) {
  const own = useMemo(
    () => invitationTo(message.accountId, invitation),
    [message.accountId, invitation],
  );
  return own && <Answers message={message} invitation={own} />;
}

function Answers({ message, invitation }: RSVPButtonsProps) {
  const [inFlight, setInFlight] = useState<RSVPStatus | null>(null);
  const noted = message.metadataForPluginId<{ readonly time: number }>('event-rsvp');
  // The answer is on its way until the message or the calendar says something new.
  useEffect(() => setInFlight(null), [noted?.time, invitation.ics]);
  const hasCalendar = useHasCalendar(message.accountId);
  const written = writtenAnswer(message, invitation);
  const given = givenAnswer(message, invitation);
  const current = given ?? written;

  const send = (status: RSVPStatus) => {
    // An answer that nobody has given here may be the organizer's guess, who waits for the first one.
    if (inFlight || status === given) return;
    const task = replyTo(message, invitation, status);
    if (!task) return;
    setInFlight(status);
    Actions.queueTask(task);
    // The person has been told, and may try again.
    void TaskQueue.waitForPerformRemote(task).then(({ error }) => error && setInFlight(null));
  };
  return (
    <>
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
      {!hasCalendar && (
        <div className="event-without-calendar">{whyInNoCalendar(message.accountId)}</div>
      )}
    </>
  );
}

function whyInNoCalendar(accountId: string): string {
  const account = AccountStore.accountForId(accountId);
  if (account && KestovaMailboxes.isKestovaHosted(account) && !Platform.isBrowser()) {
    return localized(
      'Mailboxes from Kestova bring only their mail to this computer. Their calendars, tasks and contacts are in the browser.',
    );
  }
  return localized('This account has no calendar in which meetings can be kept.');
}

/** Whether what is accepted in the account will stand in a calendar. */
function useHasCalendar(accountId: string): boolean {
  const [hasCalendar, setHasCalendar] = useState(true);
  useEffect(() => {
    const subscription = fromQuery(DatabaseStore.findAll(Calendar)).subscribe(calendars =>
      setHasCalendar(
        (calendars as Calendar[]).some(
          calendar => calendar.accountId === accountId && !calendar.readOnly && !calendar.isOthers,
        ),
      ),
    );
    return () => subscription.unsubscribe();
  }, [accountId]);
  return hasCalendar;
}

/** What the invitation or the calendar says. Some organizers' programs write the former answer into it. */
const writtenAnswer = ({ accountId }: Message, { event, isUpdate }: Invitation): string =>
  (!isUpdate && CalendarUtils.selfParticipant(event, accountId)?.status) || '';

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
