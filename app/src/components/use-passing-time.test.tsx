// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../testing/render';
import { dayjs } from '../dates/date-library';
import { shortTimeString } from '../dates/date-formats';
import { MiniMonthView } from './mini-month-view';
import { usePassingTime, useWrittenDates } from './use-passing-time';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 11, 30, 23, 50) });
  vi.stubGlobal('AppEnv', {
    config: { get: () => false, onDidChange: () => ({ dispose() {} }) },
  });
});
afterEach(() => {
  removeRendered();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const pass = (minutes: number) => act(() => void vi.advanceTimersByTime(minutes * 60_000));

it('writes dates anew and marks another day when one has begun', () => {
  const arrived = new Date(2026, 11, 30, 20, 43);
  const Arrival = () => {
    useWrittenDates();
    return <time>{shortTimeString(arrived)}</time>;
  };
  const { container } = render(
    <>
      <Arrival />
      <MiniMonthView value={dayjs(arrived)} onChange={() => {}} />
    </>,
  );
  const shown = () => ['time', '.today'].map(each => container.querySelector(each)!.textContent);
  pass(9);
  expect(shown()).toEqual(['8:43 PM', '30']);
  pass(2);
  expect(shown()).toEqual(['Wed 8:43 PM', '31']);
});

it('draws only what has changed', () => {
  const draw = vi.fn();
  const Due = () => {
    draw(usePassingTime(() => Date.now() >= new Date(2026, 11, 31).getTime()));
    return null;
  };
  render(<Due />);
  pass(20);
  expect(draw.mock.calls).toEqual([[false], [true]]);
});
