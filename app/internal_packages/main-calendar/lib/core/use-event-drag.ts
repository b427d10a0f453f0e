/*
 * Turns a press on an event, the moves after it and the release into one change of its times. A
 * press builds a drag state, moves replace it through updateDragState, and the release hands the
 * previewed times to drop if they differ from the original ones. The state is held twice: in a ref
 * that the handlers read, and in React state that gets drawn. The release empties the ref at once,
 * but the drawn state only after drop has settled.
 */
import { CalendarView, type EventOccurrence } from 'quenby-exports';
import { useRef, useState, type MouseEvent } from 'react';
import {
  DEFAULT_DRAG_CONFIG,
  MONTH_VIEW_DRAG_CONFIG,
  type DragState,
  type HitZone,
} from './calendar-drag-types';
import { createDragState, snapAllDayTimes, updateDragState } from './calendar-drag-utils';
import type { CalendarMouseData } from './calendar-event-container';
import type { EventTimes, TimeOperation } from './event-changes';

interface EventDrag {
  /** Stays until its event is where it was dropped. */
  readonly dragState: DragState | null;
  readonly press: (
    event: EventOccurrence,
    mouseEvent: MouseEvent,
    hitZone: HitZone,
    time: number,
  ) => void;
  readonly move: (data: CalendarMouseData) => void;
  readonly release: () => void;
  readonly cancel: () => void;
  /** The web engine makes a click of it, which is not meant for what lies below. */
  readonly hasJustEnded: () => boolean;
}

type Drop = (event: EventOccurrence, times: EventTimes, operation: TimeOperation) => Promise<void>;

/** Follows the mouse from the press on an event to the release. */
export function useEventDrag(view: CalendarView, drop: Drop): EventDrag {
  const [shown, setShown] = useState<DragState | null>(null);
  // Several moves may arrive between two draws. Each must build on the one before it, which a
  // value captured at the last draw would not give.
  const current = useRef<DragState | null>(null);
  const hasDragged = useRef(false);
  const config = view === CalendarView.MONTH ? MONTH_VIEW_DRAG_CONFIG : DEFAULT_DRAG_CONFIG;
  const follow = (state: DragState | null) => {
    current.current = state;
    setShown(state);
  };
  return {
    dragState: shown,
    press(event, { clientX, clientY }, hitZone, time) {
      follow(createDragState(event, hitZone, time, clientX, clientY, config));
    },
    move({ time, mouseEvent: { clientX, clientY }, containerType }) {
      const state = current.current;
      if (!state || time === undefined) return;
      const next = updateDragState(state, time, clientX, clientY, containerType, config);
      // Getting the same object back means that nothing changed, so no draw is needed.
      if (next !== state) follow(next);
    },
    release() {
      const state = current.current;
      // Emptied before anything else, so that later moves change nothing and a second release
      // returns early.
      current.current = null;
      if (!state) return;
      hasDragged.current = state.isDragging;
      // The click comes right behind the release and still finds true; the timer then resets it
      // for later clicks.
      setTimeout(() => (hasDragged.current = false));
      const { event, mode, previewStart: start, previewEnd: end } = state;
      const isMoved = start !== state.originalStart || end !== state.originalEnd;
      // A new drag may begin while drop is still running. Its state is another object, so the
      // older drop leaves it alone.
      const forget = () => setShown(latest => (latest === state ? null : latest));
      if (!state.isDragging || !isMoved) return forget();
      const times = event.isAllDay ? snapAllDayTimes(start, end) : { start, end };
      // The preview goes away whether drop succeeds or fails.
      void drop(event, times, mode === 'move' ? 'move' : 'resize').finally(forget);
    },
    cancel: () => follow(null),
    hasJustEnded: () => hasDragged.current,
  };
}
