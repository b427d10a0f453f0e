import { isScheduled, isTakenBack, type SendSchedule } from '../../models/send-schedule';

/** What has become of a draft after "Send". One without a departure is there to be written in. */
export type Departure =
  | 'leaving'
  /** Until its moment it can be taken back, and then this window opens it again. */
  | 'held'
  /** The same, but another window opens it. */
  | 'held elsewhere'
  /** It is a draft again, and the person knows why. */
  | 'failed';

export type News =
  | 'sent'
  /** In a composer window, which closes: what becomes of it is to be seen here. */
  | 'sent in closing window'
  | 'sent in other window'
  /** By "Undo" in this window, which the draft does not say yet. */
  | 'taken back here'
  | 'failed'
  /** Delivered, forgotten or given up. */
  | 'over'
  | { readonly saved: SendSchedule | null };

export function departureAfter(
  departure: Departure | undefined,
  news: News,
): Departure | undefined {
  if (typeof news === 'object') return departureAfterSave(departure, news.saved);
  switch (news) {
    case 'sent':
      // Held until now, it still can be taken back in the last moment.
      return departure === undefined || departure === 'failed' ? 'leaving' : departure;
    case 'sent in closing window':
      return 'held';
    case 'sent in other window':
      return 'held elsewhere';
    case 'taken back here':
      return departure === 'held elsewhere' ? 'held' : departure;
    case 'failed':
      return 'failed';
    case 'over':
      return undefined;
  }
}

function departureAfterSave(
  departure: Departure | undefined,
  schedule: SendSchedule | null,
): Departure | undefined {
  if (isScheduled(schedule)) return departure === 'leaving' ? 'held' : departure;
  // Before it is held, a draft may only say that it was taken back once before.
  if (departure !== 'held' && departure !== 'held elsewhere') return departure;
  if (schedule?.sendFailed) return departure === 'held' ? 'failed' : undefined;
  return isTakenBack(schedule) ? undefined : departure;
}

const departures = new Map<string, Departure>();

type EndOfHold = 'taken back' | 'leaves';

/** Of messages that could still be taken back: what has come first. Their drafts may not say it yet. */
const endsOfHold = new Map<string, EndOfHold>();

export function departureOf(headerMessageId: string): Departure | undefined {
  return departures.get(headerMessageId);
}

/** Whether the draft reaches its readers as it is: nothing may change it but "Undo". */
export function isOnItsWay(headerMessageId: string): boolean {
  const departure = departureOf(headerMessageId);
  return departure !== undefined && departure !== 'failed';
}

/** Whether that has come before anything else. */
export function endHold(headerMessageId: string, end: EndOfHold): boolean {
  const first = endsOfHold.get(headerMessageId) ?? end;
  endsOfHold.set(headerMessageId, first);
  return first === end;
}

/** Also when its moment has passed, on a computer that was too busy to send it. */
export function isStillHeld(headerMessageId: string): boolean {
  return departureOf(headerMessageId) === 'held' && !endsOfHold.has(headerMessageId);
}

export function noteNews(headerMessageId: string, news: News): Departure | undefined {
  const next = departureAfter(departureOf(headerMessageId), news);
  if (!next || next === 'failed') endsOfHold.delete(headerMessageId);
  if (next) departures.set(headerMessageId, next);
  else departures.delete(headerMessageId);
  return next;
}
