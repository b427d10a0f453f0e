import { EventEmitter } from 'node:events';
import { expect, it } from 'vitest';
import { SystemAccentWatcher } from './system-accent-watcher';

const appearance = (accentColor: string | null, isDark = false) =>
  Object.assign(new EventEmitter<{ change: [] }>(), { accentColor, isDark });

it.each([
  ['0078D7FF', '#0078d7'],
  ['#3A87F0', '#3a87f0'],
  ['#3A87F0F', null],
  ['blue', null],
  ['', null],
  [null, null],
])('takes %j for %j', (given, color) => {
  expect(new SystemAccentWatcher(appearance(given)).getCurrent()).toBe(color);
});

it('tells of each change once', () => {
  const system = appearance('#112233');
  const watcher = new SystemAccentWatcher(system);
  const heard: unknown[] = [];
  watcher.on('change', color => heard.push(color));
  watcher.on('dark-mode-change', isDark => heard.push(isDark));
  system.emit('change');
  Object.assign(system, { accentColor: '#AABBCC', isDark: true }).emit('change');
  system.emit('change');
  Object.assign(system, { accentColor: 'unreadable' }).emit('change');
  system.emit('change');
  expect(heard).toEqual(['#aabbcc', true, null]);
  watcher.dispose();
  Object.assign(system, { isDark: false }).emit('change');
  expect([heard.length, watcher.getDarkMode()]).toEqual([3, true]);
});
