import type { CalendarViewProps } from './calendar-views';
import { TimeGridView } from './time-grid-view';

/** One day, hour by hour. */
export function DayView(props: CalendarViewProps) {
  return <TimeGridView {...props} view="Day" />;
}
DayView.displayName = 'DayView';
