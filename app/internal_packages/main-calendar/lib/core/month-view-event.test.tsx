// @vitest-environment jsdom
import type { EventOccurrence } from 'quenby-exports';
import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { timeContainer } from './calendar-event-container';
import { MonthViewEvent } from './month-view-event';

// The real helpers are used, apart from the colours, which are fixed.
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/calendar/event-time-text')),
  ...(await import('../../../../src/dom-utils')),
  ...(await import('../../../../src/intl')),
  DateUtils: await import('../../../../src/date-utils'),
  calcEventColors: () => ({ band: 'red', text: 'black', background: 'white' }),
}));
vi.mock('quenby-component-kit', () => ({}));

afterEach(removeRendered);

it('is dragged from the day on which it was pressed', () => {
  // Whatever setting is asked for reads as undefined.
  vi.stubGlobal('AppEnv', { config: { get: () => undefined } });
  // Midnights of the 4th, 5th and 7th: the fair fills three days, and the cell below is that of
  // the second.
  const [first, second, end] = [4, 5, 7].map(day => new Date(2027, 0, day).getTime() / 1000);
  const fair = { id: 'fair-e0', title: 'Fair', start: first, end, isAllDay: true };
  const drag = vi.fn();
  render(
    <div {...timeContainer('month-cell', second!, second! + 86_399)}>
      <MonthViewEvent
        event={fair as EventOccurrence}
        selected={false}
        focused={false}
        onDragStart={drag}
      />
    </div>,
  );
  const box = document.querySelector('[role=button]')!;
  // jsdom lays nothing out and would report a width of 0. Here the press at 50 is in the middle of
  // the box, far from both ends.
  vi.spyOn(box, 'getBoundingClientRect').mockReturnValue({ left: 0, right: 100 } as DOMRect);
  // It must bubble, since React listens at the root and not at the box.
  const press = new MouseEvent('mousedown', { bubbles: true, clientX: 50 });
  act(() => void box.dispatchEvent(press));
  // The last argument is the midnight of the cell that was pressed. The event's own start would be
  // a day earlier.
  expect(drag).toHaveBeenCalledWith(fair, expect.anything(), expect.anything(), second);
});
