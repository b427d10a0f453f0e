import type { CalendarViewProps } from './calendar-views';
import { TimeGridView } from './time-grid-view';

/** Seven days beside each other, hour by hour. */
export function WeekView(props: CalendarViewProps) {
  return <TimeGridView {...props} view="Week" />;
}
WeekView.displayName = 'WeekView';
