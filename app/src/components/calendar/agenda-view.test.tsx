// @vitest-environment jsdom
import { act } from 'react';
import { Subject } from 'rxjs';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import type { CalendarDataSource } from '../../calendar/calendar-data-source';

vi.mock('../../flux/stores/workspace-store', () => ({ WorkspaceStore: {} }));
vi.mock('../injected-component-set', () => ({ InjectedComponentSet: () => null }));
vi.mock('./calendar-event-popover', () => ({}));
vi.stubGlobal('AppEnv', { isMainWindow: () => true });
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
    disconnect() {}
  },
);
const { AgendaView } = await import('./agenda-view');

afterEach(removeRendered);

it('calls no day free before it knows', () => {
  const found = new Subject<{ events: readonly [] }>();
  const dataSource = { buildObservable: () => found } as unknown as CalendarDataSource;
  const others = {
    ...{ dataSource, selectedEvents: [], disabledCalendars: [] },
    ...{ onChangeView() {}, onChangeFocusedMoment() {}, onEventClick() {} },
  };
  const freeDays = () => document.querySelectorAll('.agenda-no-events').length;
  const { draw } = render(<AgendaView {...others} focusedMoment={new Date(2027, 0, 3)} />);
  expect(freeDays()).toBe(0);
  act(() => found.next({ events: [] }));
  expect(freeDays()).toBe(14);
  draw(<AgendaView {...others} focusedMoment={new Date(2027, 0, 17)} />);
  expect(freeDays()).toBe(0);
});
