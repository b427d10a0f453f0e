import {
  CalendarUtils,
  Platform,
  localized,
  readICSAttachmentCached,
  type File,
} from 'quenby-exports';
import { useEffect, useState } from 'react';

/** When the event of an invitation takes place. */
export function ThreadListEventModule({ file }: { readonly file: File }) {
  const [time, setTime] = useState<string | null>(null);
  useEffect(() => {
    let isShown = true;
    void readICSAttachmentCached(file).then(text => {
      if (isShown && text) setTime(timeOfEvent(text));
    });
    return () => {
      isShown = false;
    };
  }, [file.id]);
  return (
    <div className="thread-event-module" onClick={event => event.stopPropagation()}>
      <div className="thread-event-time">{time ?? localized('Calendar invitation')}</div>
    </div>
  );
}

/** Nothing for a text that is no invitation; what the message says about it remains. */
function timeOfEvent(text: string): string | null {
  try {
    const { startDate, endDate } = CalendarUtils.parseICSString(text).event;
    if (!startDate) return null;
    const start = startDate.toJSDate();
    return startDate.isDate ? day.format(start) : formatRange(start, endDate?.toJSDate());
  } catch {
    return null;
  }
}

const day = new Intl.DateTimeFormat(Platform.systemLanguage, {
  weekday: 'short',
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
});
const time = new Intl.DateTimeFormat(Platform.systemLanguage, {
  hour: '2-digit',
  minute: '2-digit',
});

export function formatRange(start: Date, end?: Date | null): string {
  const beginning = `${day.format(start)} ${time.format(start)}`;
  return end ? `${beginning} - ${time.format(end)}` : beginning;
}
