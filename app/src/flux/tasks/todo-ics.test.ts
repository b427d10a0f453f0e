import { expect, it, vi } from 'vitest';
import { buildTodoICS } from './todo-ics';

it('writes a to-do as other calendars read it', () => {
  vi.useFakeTimers({ now: new Date('2026-01-05T09:30:00.999Z') });
  const todo = { uid: 'u', title: 'Milk, eggs; a\\b\r\nbread', due: 1_767_605_400 };
  const lines = (more: object) =>
    buildTodoICS({ ...todo, completed: false, ...more })
      .split('\r\n')
      .slice(3, -3);
  expect(lines({ description: 'soon' })).toEqual([
    ...['BEGIN:VTODO', 'UID:u', 'DTSTAMP:20260105T093000Z'],
    ...['SUMMARY:Milk\\, eggs\\; a\\\\b\\nbread', 'DESCRIPTION:soon'],
    ...['DUE:20260105T093000Z', 'STATUS:NEEDS-ACTION'],
  ]);
  expect(lines({ due: 0, completed: true }).slice(4)).toEqual([
    ...['STATUS:COMPLETED', 'COMPLETED:20260105T093000Z'],
  ]);
  vi.useRealTimers();
});
