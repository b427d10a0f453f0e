// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import type { EventOccurrence } from '../../calendar/occurrences';

const labels = ['Home', 'Mum'];
vi.mock('../../flux/stores/account-store', () => ({
  AccountStore: { accounts: () => labels, accountForId: (id: string) => ({ label: id }) },
}));
vi.mock('../../flux/stores/database-store', () => ({ DatabaseStore: { find: async () => null } }));
vi.mock('../../flux/stores/query-subscription-pool', () => ({ QuerySubscriptionPool: {} }));
vi.mock('../../flux/stores/task-queue', () => ({ TaskQueue: {} }));
vi.stubGlobal('AppEnv', { isMainWindow: () => true });
const { CalendarEventPopover } = await import('./calendar-event-popover');
afterEach(removeRendered);

it('names the account of an event where there are several', () => {
  const times = { start: 0, end: 86_400, isAllDay: true };
  const event = { title: 'Tea', description: '', attendees: [], accountId: 'Mum', ...times };
  const text = () =>
    render(<CalendarEventPopover event={event as unknown as EventOccurrence} />).container
      .textContent;
  expect(text()).toContain('Mum');
  labels.pop();
  expect(text()).not.toContain('Mum');
});
