import { useLayoutEffect, useRef } from 'react';
import { extractNotesFromDescription } from '../../calendar/event-notes';
import { eventTimeText } from '../../calendar/event-time-text';
import type { EventAttendee, EventOccurrence } from '../../calendar/occurrences';
import { getTimeFormat } from '../../dates/date-formats';
import { dayjs } from '../../dates/date-library';
import { LocalDateFormat } from '../../dates/local-dates';
import { localized, withColon } from '../../intl';
import { Autolink } from '../../services/autolinker';
import { RetinaImg } from '../retina-img';
import { ScrollRegion } from '../scroll-region';

interface CalendarEventPopoverUnenditableProps {
  readonly event: EventOccurrence;
  /** Whose calendar it is in, where that may be somebody else's. Another one may have it at the same hour. */
  readonly account?: string;
  /** Without these, the event cannot be changed. */
  readonly onEdit?: () => void;
  readonly onDelete?: () => void;
}

/** An event to be read. */
export function CalendarEventPopoverUnenditable(props: CalendarEventPopoverUnenditableProps) {
  const { event, account, onEdit, onDelete } = props;
  const notes = extractNotesFromDescription(event.description).trim();
  const title = event.title || localized('(No title)');
  return (
    <div className="calendar-event-popover" role="dialog" aria-label={title} tabIndex={0}>
      <header className="event-popover-header">
        <h1>{title}</h1>
        {onEdit && <Deed label={localized('Edit Item')} icon="edit-icon.png" onClick={onEdit} />}
        {onDelete && (
          <Deed label={localized('Delete')} icon="icon-composer-trash.png" onClick={onDelete} />
        )}
      </header>
      {event.location && (
        <div className="event-popover-location">
          <Location text={event.location} />
        </div>
      )}
      <EventTime event={event} />
      {account && <div className="event-popover-account">{account}</div>}
      <section>
        <h2>{withColon(localized('Invitees'))} </h2>
        {event.attendees.length === 0 ? (
          <NothingThere />
        ) : (
          <ScrollRegion className="event-popover-invitees">
            {sortAttendeesByStatus(event.attendees).map(attendee => (
              <Invitee key={attendee.email} attendee={attendee} />
            ))}
          </ScrollRegion>
        )}
      </section>
      <section>
        <h2>{withColon(localized('Notes'))} </h2>
        {notes ? (
          <ScrollRegion className="event-popover-notes">
            <Notes text={notes} />
          </ScrollRegion>
        ) : (
          <NothingThere />
        )}
      </section>
    </div>
  );
}

interface DeedProps {
  readonly label: string;
  readonly icon: string;
  readonly onClick: () => void;
}

function Deed({ label, icon, onClick }: DeedProps) {
  return (
    <button
      type="button"
      className="btn btn-icon"
      title={label}
      aria-label={label}
      onClick={onClick}
    >
      <RetinaImg name={icon} mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}

const NothingThere = () => <span className="nothing-there">{localized('None')}</span>;

function Location({ text }: { readonly text: string }) {
  if (!/^(https?:\/\/|tel:)/i.test(text)) return text;
  return (
    <a href={text} target="_blank" rel="noreferrer">
      {text}
    </a>
  );
}

const LONG_DAY = new LocalDateFormat({
  weekday: 'long',
  month: 'long',
  day: 'numeric',
});

function EventTime({ event }: Pick<CalendarEventPopoverUnenditableProps, 'event'>) {
  const { start, end, isAllDay } = event;
  const isWithinDay = dayjs(start * 1000).isSame(end * 1000, 'day');
  const { day, time } =
    isAllDay || !isWithinDay
      ? eventTimeText(event)
      : { day: LONG_DAY.format(start * 1000), time: `${clockText(start)} - ${clockText(end)}` };
  return (
    <div className="event-popover-time">
      {day}
      <br />
      <bdi>{time}</bdi>
    </div>
  );
}

/** "9 AM", where the language and the person count hours that way. */
function clockText(time: number): string {
  const date = dayjs(time * 1000);
  const countsTo24 = !/a/i.test(dayjs.localeData().longDateFormat('LT'));
  if (countsTo24) return date.format('LT');
  const pattern = getTimeFormat({ upperCase: true });
  return date.format(date.minute() === 0 ? pattern.replace('h:mm', 'h') : pattern);
}

/** Those who come first, those who don't last. */
export function sortAttendeesByStatus(attendees: readonly EventAttendee[]): EventAttendee[] {
  const rank = ({ partstat }: EventAttendee) => ({ ACCEPTED: 0, DECLINED: 2 })[partstat] ?? 1;
  const nameOf = ({ name, email }: EventAttendee) => (name || email).toLowerCase();
  return [...attendees].sort(
    (one, other) => rank(one) - rank(other) || nameOf(one).localeCompare(nameOf(other)),
  );
}

const MARKS: Readonly<Record<string, { readonly mark: string; readonly meaning: string }>> = {
  ACCEPTED: { mark: '✓', meaning: localized('accepted') },
  DECLINED: { mark: '✕', meaning: localized('declined') },
};
const UNDECIDED = { mark: '?', meaning: localized('No answer yet') };

function Invitee({ attendee }: { readonly attendee: EventAttendee }) {
  const { partstat, name, email } = attendee;
  const { mark, meaning } = MARKS[partstat] ?? UNDECIDED;
  return (
    <span className="event-invitee" title={email}>
      <span className={`invitee-status ${partstat}`} role="img" aria-label={meaning}>
        {mark}
      </span>
      {name || email}
    </span>
  );
}

/** Anybody may have written them: they lead to pages and people, and to nothing of the program itself. */
function Notes({ text }: { readonly text: string }) {
  const notes = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = notes.current!;
    element.textContent = text;
    Autolink(element, { async: false, telAggressiveMatch: true });
    for (const link of element.querySelectorAll('a[href^="quenby:" i]')) {
      link.replaceWith(...link.childNodes);
    }
  });
  return <div ref={notes} className="event-notes" />;
}
