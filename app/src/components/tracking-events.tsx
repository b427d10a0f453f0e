import { shortTimeString } from '../dates/date-formats';
import type { Message } from '../flux/models/message';
import { localized } from '../intl';
import { pluckByEmail, type TrackingEvent } from '../services/tracking/tracking-event';
import { useWrittenDates } from './use-passing-time';

interface TrackingEventsProps {
  readonly title: string;
  readonly message: Message;
  readonly events: readonly TrackingEvent[];
  readonly className?: string;
}

/** Which recipients have done something with a message, and when. */
export function TrackingEvents({ title, message, events, className = '' }: TrackingEventsProps) {
  useWrittenDates();
  const recipients = [...message.to, ...message.cc, ...message.bcc];
  return (
    // It has nothing else that could take the focus, and a popover closes when that leaves it.
    <div className={`tracking-events ${className}`} tabIndex={-1}>
      <div className="title">{title}</div>
      <div className="events">
        {events.map(({ recipient, timestamp }, index) => (
          <div key={index} className="event">
            <span className="name">
              {pluckByEmail(recipients, recipient)?.displayName() ?? localized('Someone')}
            </span>
            <span className="time">
              <bdi>{shortTimeString(new Date(timestamp * 1000))}</bdi>
            </span>
          </div>
        ))}
      </div>
    </div>
  );
}
TrackingEvents.displayName = 'TrackingEvents';
