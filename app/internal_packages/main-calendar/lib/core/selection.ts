import { occurrenceKey, parseEventIdFromOccurrence, type EventOccurrence } from 'quenby-exports';
import { useRef, useState } from 'react';

type Selection = readonly EventOccurrence[];

interface UnixWindow {
  readonly startUnix: number;
  readonly endUnix: number;
}

interface SelectedEvents {
  readonly selectedEvents: Selection;
  readonly select: (next: (selection: Selection) => Selection) => void;
  /** Also what was selected since the last drawing: keys can be quicker. */
  readonly latestSelection: () => Selection;
}

export function useSelection(): SelectedEvents {
  const latest = useRef<Selection>([]);
  const [selectedEvents, show] = useState(latest.current);
  const [operations] = useState(() => ({
    select(next: (selection: Selection) => Selection) {
      latest.current = next(latest.current);
      show(latest.current);
    },
    latestSelection: () => latest.current,
  }));
  return { selectedEvents, ...operations };
}

export function toggled(selection: Selection, event: EventOccurrence): Selection {
  const key = occurrenceKey(event);
  const others = selection.filter(other => occurrenceKey(other) !== key);
  return others.length < selection.length ? others : [...selection, event];
}

/**
 * The selected events as they are now; those that have gone are left out. The same list when nothing
 * about them has changed.
 */
export function followed(selection: Selection, shown: Selection, window: UnixWindow): Selection {
  const followers = selection.flatMap(event => {
    const isElsewhere = event.start > window.endUnix || event.end < window.startUnix;
    return currentForm(event, shown) ?? (isElsewhere ? event : []);
  });
  const isSame = followers.length === selection.length;
  return isSame && followers.every((event, at) => event === selection[at]) ? selection : followers;
}

/** Puts the event as it has become in the place of what it was, also when that has gone by now. */
export function replaced(
  selection: Selection,
  index: number,
  former: EventOccurrence,
  current: EventOccurrence,
): Selection {
  const keys = [former, current].map(occurrenceKey);
  const others = selection.filter(event => !keys.includes(occurrenceKey(event)));
  return others.toSpliced(index, 0, current);
}

function currentForm(event: EventOccurrence, shown: Selection): EventOccurrence | undefined {
  const key = occurrenceKey(event);
  const same = shown.find(other => occurrenceKey(other) === key);
  if (same || event.isRecurring) return same;
  // Moved elsewhere: an event that takes place once is known by its row alone.
  const row = parseEventIdFromOccurrence(event.id);
  return shown.find(({ id }) => parseEventIdFromOccurrence(id) === row);
}
