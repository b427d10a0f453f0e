// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { extractNotesFromDescription } from '../../calendar/event-notes';
import type { EventOccurrence } from '../../calendar/occurrences';
import {
  CalendarEventPopoverUnenditable,
  sortAttendeesByStatus,
} from './calendar-event-popover-unenditable';

afterEach(removeRendered);

it('names guests who come first, and those who do not last', () => {
  const guests = ['Zoe DECLINED', 'bob ACCEPTED', 'Al', 'Cy TENTATIVE'].map(text => {
    const [name, partstat = 'NEEDS-ACTION'] = text.split(' ') as [string, string?];
    return { name, email: '', partstat };
  });
  expect(sortAttendeesByStatus(guests).map(({ name }) => name)).toEqual(['bob', 'Al', 'Cy', 'Zoe']);
});

it.each([
  [
    'Ann <ann@x.org> & co\n\nDial in<https://meet.example/1>',
    'Ann <ann@x.org> & co\n\nDial in<https://meet.example/1>',
  ],
  ['<p>Bring <b>water</b> to <p.lind@x.org></p>', 'Bring water to <p.lind@x.org>'],
  [
    '<b>Agenda</b><br>1. Budget<br><br>2. Staff &amp; <a href="https://x.org/a">The document</a>',
    'Agenda\n1. Budget\n\n2. Staff & The document <https://x.org/a>',
  ],
  ['An <i>old</i>\nlist', 'An old\nlist'],
  ['<meta itemprop="description" content="a"><meta itemprop="description" content="b">c', 'a\nb'],
  [undefined, ''],
])('reads %j as %j', (description, notes) => {
  expect(extractNotesFromDescription(description)).toBe(notes);
});

it('leads from the notes and the place of a stranger to pages and people only', () => {
  // Nothing has a size here.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  const event: Partial<EventOccurrence> = {
    ...{ title: 'Tea', attendees: [], start: 0, end: 86_400, isAllDay: true },
    description: 'See https://example.org or quenby:open-preferences, or write to ann@example.org',
  };
  for (const location of ['quenby:plugins', 'tel:123']) {
    render(<CalendarEventPopoverUnenditable event={{ ...event, location } as EventOccurrence} />);
  }
  const links = [...document.querySelectorAll('[href]')].map(link => link.getAttribute('href'));
  expect(new Set(links)).toEqual(
    new Set(['https://example.org', 'mailto:ann@example.org', 'tel:123']),
  );
});
