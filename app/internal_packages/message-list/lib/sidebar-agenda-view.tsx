import { AgendaView, useMomentOnClock, useToday } from 'quenby-component-kit';
import {
  Calendar,
  CalendarDataSource,
  CalendarUtils,
  DatabaseStore,
  invalidateThemeTextColorCache,
  setCalendarColors,
  type EventOccurrence,
} from 'quenby-exports';
import { fromConfig, fromQuery } from 'quenby-observables';
import { type KeyboardEvent, useEffect, useMemo, useState } from 'react';
import { combineLatest } from 'rxjs';

const nothing = () => {};

/** Whoever wants to be rid of the selected event must not lose the conversation beside it. */
function keepFromConversation(event: KeyboardEvent): void {
  if (['Delete', 'Backspace'].includes(event.key)) event.stopPropagation();
}

/** The coming days, beside a conversation that may be about them. */
export function SidebarAgendaView() {
  const [dataSource] = useState(() => new CalendarDataSource());
  const today = useToday();
  const { moment: chosenMoment, setMoment: setChosenMoment } = useMomentOnClock<Date | undefined>(
    () => undefined,
  );
  const focusedMoment = useMemo(() => chosenMoment ?? new Date(today), [chosenMoment, today]);
  const [selectedEvents, setSelectedEvents] = useState<readonly EventOccurrence[]>([]);
  const disabledCalendars = useHiddenCalendars();
  useColorsOfTheme();
  return (
    // The second class brings the looks of the calendar.
    <div className="sidebar-agenda-view quenby-calendar" onKeyDown={keepFromConversation}>
      <AgendaView
        dataSource={dataSource}
        disabledCalendars={disabledCalendars}
        focusedMoment={focusedMoment}
        selectedEvents={selectedEvents}
        onChangeFocusedMoment={setChosenMoment}
        onEventClick={(_, event) => setSelectedEvents([event])}
        onChangeView={nothing}
      />
    </div>
  );
}
SidebarAgendaView.displayName = 'SidebarAgendaView';

/** The titles of events mix the colours of their calendar and the theme. */
function useColorsOfTheme(): void {
  const [, redraw] = useState(() => {
    // The theme may have changed while there was no agenda.
    invalidateThemeTextColorCache();
    return {};
  });
  useEffect(() => {
    const change = AppEnv.themes.onDidChangeActiveThemes(() => {
      invalidateThemeTextColorCache();
      redraw({});
    });
    return () => change.dispose();
  }, []);
}

/** Their ids. A new list comes also when a calendar has got another colour. */
function useHiddenCalendars(): readonly string[] {
  const [hidden, setHidden] = useState<readonly string[]>(
    () => AppEnv.config.get('quenby.disabledCalendars') ?? [],
  );
  useEffect(() => {
    const subscription = combineLatest([
      fromQuery(DatabaseStore.findAll(Calendar)),
      fromConfig<readonly string[] | undefined>('quenby.disabledCalendars'),
    ]).subscribe(([calendars, disabled = []]) => {
      const ownOnes = (calendars as Calendar[]).filter(
        calendar => !CalendarUtils.isPhantomMasterCalendar(calendar),
      );
      setCalendarColors(ownOnes);
      setHidden([...disabled]);
    });
    return () => subscription.unsubscribe();
  }, []);
  return hidden;
}
