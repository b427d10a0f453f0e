import { useRef, useState } from 'react';
import { occurrenceKey, parseEventIdFromOccurrence, type EventOccurrence } from 'quenby-exports';

type Selection = readonly EventOccurrence[];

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

/** The selected events as they are now. The same list when nothing about them has changed. */
export function followed(selection: Selection, shown: Selection): Selection {
  const followers = selection.map(event => currentForm(event, shown) ?? event);
  return followers.every((event, index) => event === selection[index]) ? selection : followers;
}

function currentForm(event: EventOccurrence, shown: Selection): EventOccurrence | undefined {
  const key = occurrenceKey(event);
  const same = shown.find(other => occurrenceKey(other) === key);
  if (same || event.isRecurring) return same;
  // Moved elsewhere: an event that takes place once is known by its row alone.
  const row = parseEventIdFromOccurrence(event.id);
  return shown.find(({ id }) => parseEventIdFromOccurrence(id) === row);
}
