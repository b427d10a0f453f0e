import { ComponentRegistry, Platform, WorkspaceStore, localized, withDots } from 'quenby-exports';
import { QuenbyCalendar } from './core/quenby-calendar';
import { EventSearchBar } from './event-search-bar';
import { QuickEventButton } from './quick-event-button';

/** In the browser build a sheet beside the mail, on the desktop a window of its own. */
export function open(): void {
  if (Platform.isBrowser()) {
    WorkspaceStore.defineSheet(
      'Calendar',
      { root: true, name: localized('Calendar'), icon: 'toolbar-calendar.png' },
      { list: ['Center'] },
    );
    showIn({ role: 'CalendarToolbar' });
  } else {
    adjustMenu();
    showIn({ location: WorkspaceStore.Location.Center!.Toolbar });
  }
}

export function close(): void {
  for (const component of [QuenbyCalendar, QuickEventButton, EventSearchBar]) {
    ComponentRegistry.unregister(component);
  }
}

function showIn(toolbar: Parameters<typeof ComponentRegistry.register>[1]) {
  ComponentRegistry.register(QuenbyCalendar, { location: WorkspaceStore.Location.Center });
  ComponentRegistry.register(QuickEventButton, toolbar);
  ComponentRegistry.register(EventSearchBar, toolbar);
}

/** The calendar's own menu takes the place of those for mail. */
function adjustMenu() {
  const { menu } = AppEnv;
  const template = menu.template.filter(({ id }) => id !== 'Thread' && id !== 'View');
  const separator = { type: 'separator' } as const;
  const calendarMenu = {
    id: 'Calendar',
    label: localized('Calendar'),
    submenu: [
      { label: localized('New Event'), command: 'core:add-item' },
      separator,
      { label: localized('Delete Event'), command: 'core:delete-item' },
      separator,
      { label: localized('By Day'), command: 'calendar:view-day' },
      { label: localized('By Week'), command: 'calendar:view-week' },
      { label: localized('By Month'), command: 'calendar:view-month' },
      { label: localized('Agenda'), command: 'calendar:view-agenda' },
      separator,
      { label: localized('Go to Today'), command: 'calendar:go-to-today' },
      { label: localized('Next'), command: 'calendar:navigate-next' },
      { label: localized('Previous'), command: 'calendar:navigate-previous' },
      separator,
      { label: withDots(localized('Find Events')), command: 'core:focus-search' },
      separator,
      { label: localized('Refresh Calendars'), command: 'calendar:refresh-calendars' },
    ].map(item => ({ ...item })),
  };
  const edit = template.findIndex(({ id }) => id === 'Edit');
  menu.template = template.toSpliced(edit + 1, 0, calendarMenu);
  menu.update();
}
