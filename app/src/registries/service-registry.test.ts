/*
 * Follows one service from the first request for it to its withdrawal. A callback that waited runs
 * within `registerService`, a later one from a timer.
 */
import { expect, it, vi } from 'vitest';
import { ServiceRegistry } from './service-registry';

it('brings services and their users together, whoever comes first', () => {
  vi.useFakeTimers();
  const calendar = { days: 7 };
  const [early, late] = [vi.fn(), vi.fn()];
  ServiceRegistry.withService('calendar', early);
  ServiceRegistry.registerService('calendar', calendar);
  expect(early).toHaveBeenCalledExactlyOnceWith(calendar);

  ServiceRegistry.withService('calendar', late);
  expect(late).not.toHaveBeenCalled();
  vi.runAllTimers();
  expect(late).toHaveBeenCalledExactlyOnceWith(calendar);

  ServiceRegistry.unregisterService('calendar');
  // With the service gone, the callback waits again, so its count stays at one.
  ServiceRegistry.withService('calendar', early);
  vi.runAllTimers();
  expect(early).toHaveBeenCalledOnce();
});
