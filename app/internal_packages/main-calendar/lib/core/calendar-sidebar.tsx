/*
 * Sets the list of calendars, which scrolls, above a small month in a column 200 to 300 pixels
 * wide. It keeps no state: the day comes in as a Date, becomes a dayjs value for the month, and a
 * chosen day goes back out as a Date.
 */
import { MiniMonthView, ResizableRegion, ScrollRegion } from 'quenby-component-kit';
import { dayjs } from 'quenby-exports';
import { memo } from 'react';
import { CalendarSourceList, type CalendarSourceListProps } from './calendar-source-list';

interface CalendarSidebarProps extends CalendarSourceListProps {
  /**
   * The memo compares by identity, so a new Date for the same moment draws the sidebar again.
   */
  readonly focusedMoment: Date;
  readonly onChangeFocusedMoment: (moment: Date) => void;
}

/** Which calendars are shown, and which day. */
export const CalendarSidebar = memo(function CalendarSidebar(props: CalendarSidebarProps) {
  const { focusedMoment, onChangeFocusedMoment, ...calendars } = props;
  return (
    <ResizableRegion
      className="calendar-source-list"
      initialWidth={200}
      minWidth={200}
      maxWidth={300}
    >
      <ScrollRegion>
        <CalendarSourceList {...calendars} />
      </ScrollRegion>
      <MiniMonthView
        value={dayjs(focusedMoment)}
        onChange={day => onChangeFocusedMoment(day.toDate())}
      />
    </ResizableRegion>
  );
});
