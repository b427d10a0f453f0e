import type { CalendarView } from 'quenby-exports';
import { CalendarEventContainer } from './calendar-event-container';
import type { CalendarViewProps } from './calendar-views';

interface TimeGridViewProps extends CalendarViewProps {
  readonly view: Extract<CalendarView, 'Day' | 'Week'>;
}

/** Days as columns, with their hours from top to bottom. */
export function TimeGridView({ view, ...props }: TimeGridViewProps) {
  return (
    <CalendarEventContainer {...props}>
      <div className={`calendar-view ${view.toLowerCase()}-view`} />
    </CalendarEventContainer>
  );
}
