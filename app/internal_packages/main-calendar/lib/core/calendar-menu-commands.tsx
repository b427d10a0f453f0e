import { BindGlobalCommands } from 'quenby-component-kit';
import { CalendarView } from 'quenby-exports';
import { Fragment, useRef, type ReactNode } from 'react';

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

/** Answers the menu and its keys wherever the focus is. */
export function CalendarMenuCommands(props: CalendarMenuCommandsProps) {
  const latest = useRef(props);
  latest.current = props;
  const commands = {
    'calendar:view-day': () => latest.current.onChangeView(CalendarView.DAY),
    'calendar:view-week': () => latest.current.onChangeView(CalendarView.WEEK),
    'calendar:view-month': () => latest.current.onChangeView(CalendarView.MONTH),
    'calendar:view-agenda': () => latest.current.onChangeView(CalendarView.AGENDA),
    'calendar:go-to-today': () => latest.current.onChangeFocusedMoment(new Date()),
    'calendar:navigate-next': () => latest.current.onNavigateNext(),
    'calendar:navigate-previous': () => latest.current.onNavigatePrevious(),
    'calendar:refresh-calendars': () => latest.current.onRefreshCalendars(),
  };
  const deletion = { 'core:delete-item': () => latest.current.onDeleteEvent() };
  return (
    <Fragment>
      <BindGlobalCommands commands={commands} />
      {/* Beside the calendar and not around it: a first selection would else make its views anew. */}
      {props.hasSelectedEvents && <BindGlobalCommands commands={deletion} />}
      {props.children}
    </Fragment>
  );
}
