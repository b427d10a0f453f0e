import {
  HeaderControls,
  KeyCommandsRegion,
  MiniMonthView,
  ResizableRegion,
  ScrollRegion,
} from 'quenby-component-kit';
import { CalendarView, DateUtils, Platform, dayjs } from 'quenby-exports';
import { useState } from 'react';
import { CalendarEmptyState } from './calendar-empty-state';
import { CalendarMenuCommands } from './calendar-menu-commands';
import { CalendarSourceList } from './calendar-source-list';
import { momentAfterStep } from './navigation';
import { useCalendars } from './use-calendars';

const VIEW = 'quenby.calendarView';

/** A view of an earlier version may be gone. */
function storedView(): CalendarView {
  const stored: unknown = AppEnv.config.get(VIEW);
  return Object.values(CalendarView).find(view => view === stored) ?? CalendarView.WEEK;
}

/** The whole calendar: the list of calendars, and the view that the person has chosen. */
export function QuenbyCalendar() {
  const { areLoaded, calendars, accounts, disabledCalendars } = useCalendars();
  const [view, setView] = useState(storedView);
  const [focusedMoment, setFocusedMoment] = useState(() => new Date());
  const [isListShown] = useState(() => AppEnv.config.get('quenby.calendarListVisible') !== false);

  const changeView = (next: CalendarView) => {
    setView(next);
    AppEnv.config.set(VIEW, next);
  };
  const turn = (step: 1 | -1) => setFocusedMoment(momentAfterStep(view, focusedMoment, step));

  return (
    <CalendarMenuCommands
      onChangeView={changeView}
      onChangeFocusedMoment={setFocusedMoment}
      onNavigateNext={() => turn(1)}
      onNavigatePrevious={() => turn(-1)}
      onDeleteEvent={() => {}}
      onRefreshCalendars={refreshCalendars}
      hasSelectedEvents={false}
    >
      <KeyCommandsRegion className="quenby-calendar">
        {isListShown && (
          <ResizableRegion
            className="calendar-source-list"
            initialWidth={200}
            minWidth={200}
            maxWidth={300}
            handle={ResizableRegion.Handle.Right}
          >
            <ScrollRegion>
              <CalendarSourceList
                accounts={accounts}
                calendars={calendars}
                disabledCalendars={disabledCalendars}
              />
            </ScrollRegion>
            <MiniMonthView
              value={dayjs(focusedMoment)}
              onChange={day => setFocusedMoment(day.toDate())}
            />
          </ResizableRegion>
        )}
        {areLoaded && calendars.length === 0 ? (
          <CalendarEmptyState />
        ) : (
          <div className="calendar-view">
            <HeaderControls
              title={DateUtils.format(focusedMoment, 'MMMM YYYY')!}
              prevAction={() => turn(-1)}
              nextAction={() => turn(1)}
              onChangeView={changeView}
              disabledViewButton={view}
            />
          </div>
        )}
      </KeyCommandsRegion>
    </CalendarMenuCommands>
  );
}
QuenbyCalendar.displayName = 'QuenbyCalendar';

/** The sync engines belong to the main window. */
const refreshCalendars = () => Platform.ipcBridge.send('command', 'application:sync-calendars');
