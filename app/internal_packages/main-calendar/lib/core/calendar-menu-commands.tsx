import { BindGlobalCommands } from 'quenby-component-kit';
import { CalendarView } from 'quenby-exports';
import type { ReactNode } from 'react';

interface CalendarMenuCommandsProps {
  readonly onChangeView: (view: CalendarView) => void;
  readonly onChangeFocusedMoment: (moment: Date) => void;
  readonly onNavigateNext: () => void;
  readonly onNavigatePrevious: () => void;
  readonly onDeleteEvent: () => void;
  readonly onRefreshCalendars: () => void;
  readonly hasSelectedEvents: boolean;
  readonly children: ReactNode;
}

/** Answers the menu and its keys wherever the focus is. The handlers of the first time stay. */
export function CalendarMenuCommands(props: CalendarMenuCommandsProps) {
  const commands = {
    'calendar:view-day': () => props.onChangeView(CalendarView.DAY),
    'calendar:view-week': () => props.onChangeView(CalendarView.WEEK),
    'calendar:view-month': () => props.onChangeView(CalendarView.MONTH),
    'calendar:view-agenda': () => props.onChangeView(CalendarView.AGENDA),
    'calendar:go-to-today': () => props.onChangeFocusedMoment(new Date()),
    'calendar:navigate-next': () => props.onNavigateNext(),
    'calendar:navigate-previous': () => props.onNavigatePrevious(),
    'calendar:refresh-calendars': () => props.onRefreshCalendars(),
  };
  const deletion = { 'core:delete-item': () => props.onDeleteEvent() };
  return (
    <>
      <BindGlobalCommands commands={commands} />
      {/* Beside the calendar and not around it: a first selection would else make its views anew. */}
      {props.hasSelectedEvents && <BindGlobalCommands commands={deletion} />}
      {props.children}
    </>
  );
}
