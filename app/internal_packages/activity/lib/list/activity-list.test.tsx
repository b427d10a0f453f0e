// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../../testing/client-hub';
import { removeRendered, render } from '../../../../../testing/render';
import { Contact } from '../../../../src/flux/models/contact';
import type { ActivityAction } from '../activity-action';
import { markViewed } from '../mark-viewed';
import { ActivityList } from './activity-list';

/**
 * Hoisted because the mocks are moved above the imports and need this object by then.
 */
const store = vi.hoisted(() => ({
  list: [] as unknown[],
  // Looks the list up at each call, so a test can put in a new one before it renders.
  actions: () => store.list,
  // Everything after 50 is unseen, which lets a test choose the state of an action by its
  // timestamp.
  actionIsUnseen: ({ timestamp }: { timestamp: number }) => timestamp > 50,
  focusThread: vi.fn(),
  // Subscribing gives back a function that does nothing, as this store never announces a change.
  listen: () => () => {},
}));
vi.mock('../activity-event-store', () => ({ ActivityEventStore: store }));
vi.mock('../activity-mailbox-perspective', () => ({}));
// The wording and the announcements are the real ones. Times are written as plain seconds, so the
// expected texts do not depend on a clock or a zone.
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/intl')),
  ...(await import('../../../../src/intl/localized-react-fragment')),
  ...(await import('../../../../src/flux/announcement')),
  DateUtils: { shortTimeString: (date: Date) => `${date.getTime() / 1000} s` },
  Tracking: {
    OPEN_TRACKING_ID: 'open-tracking',
    LINK_TRACKING_ID: 'link-tracking',
    TRACKING_SETTING: {},
  },
}));
// Real components are used where the tests press or read them; the rest is reduced to the least
// that renders.
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../../src/components/retina-img')),
  ...(await import('../../../../src/components/disclosure-triangle')),
  ...(await import('../../../../src/components/pressable')),
  ...(await import('../../../../src/components/use-stores')),
  useWrittenDates() {},
  useSetting: () => true,
  ScrollRegion: 'div',
}));

beforeEach(() => void installHubForAccounts([]));
afterEach(removeRendered);

/**
 * Without a name the action has no recipient. The extra fields are spread last, so they win over
 * the defaults.
 */
const action = (
  messageId: string,
  timestamp: number,
  name?: string,
  more: Partial<ActivityAction> = {},
): ActivityAction => ({
  ...{ messageId, threadId: `thread of ${messageId}`, title: 'Plan', pluginId: 'open-tracking' },
  recipient: name ? new Contact({ name, email: `${name}@example.org` }) : undefined,
  timestamp,
  ...more,
});
const texts = (container: Element, selector: string) =>
  [...container.querySelectorAll(selector)].map(({ textContent }) => textContent);

it('puts together what followed upon each other with one message', () => {
  // Ten actions make five groups: three of "a", one of "b", two more of "a", one of "c" and three
  // of "d". "b" keeps the two runs of "a" apart.
  store.list = [
    action('a', 99, 'Ann'),
    action('a', 98, 'Bob'),
    action('a', 97, 'Ann'),
    action('b', 60, 'Cem', { pluginId: 'link-tracking' }),
    action('a', 40),
    action('a', 39, 'Bob', { title: '' }),
    action('c', 30, 'Ann', { title: '' }),
    action('d', 29, 'Ann'),
    action('d', 28, 'Bob'),
    action('d', 27),
  ];
  const { container } = render(<ActivityList />);
  // Ann appears twice in the first group but is counted once, hence 1 other. The third group
  // begins with an unknown reader and so names nobody, although Bob follows. In the last one, Bob
  // and the unknown reader are the 2 others.
  expect(texts(container, '.action-message .names')).toEqual([
    'Ann and 1 other opened:',
    'Cem clicked:',
    'Someone opened:',
    'Ann opened:',
    'Ann and 2 others opened:',
  ]);
  // The fourth row belongs to "c", whose title is empty. The third still says "Plan", because only
  // its older action lacks a title.
  expect(texts(container, '.title')[3]).toBe('(No Subject)');
  expect(texts(container, '.single-action').slice(0, 3)).toEqual(['Ann99 s', 'Bob98 s', 'Ann97 s']);
  // The rows that begin at 99 and 60 are unseen; those at 40, 30 and 29 are not.
  expect(container.querySelectorAll('.unread')).toHaveLength(2);
});

it('opens a group without leading to its conversation, and the conversation on a press', () => {
  // Two actions, since a single one would have no triangle to press.
  store.list = [action('a', 99), action('a', 98)];
  const { container } = render(<ActivityList />);
  // The wrapper lets React finish its update before the next line looks at the page.
  const press = (selector: string) =>
    act(() => container.querySelector<HTMLElement>(selector)!.click());
  press('.disclosure-triangle');
  expect(container.querySelector('.collapsed')).toBeNull();
  // Has to stand before the second press, which does call it.
  expect(store.focusThread).not.toHaveBeenCalled();
  // This line has no handler of its own; the click rises to the row around it.
  press('.single-action');
  expect(store.focusThread).toHaveBeenCalledWith('thread of a');
});

it('says how to get something into an empty list, and counts as seen once it is closed', () => {
  store.list = [];
  const seen = vi.fn();
  const stop = markViewed.listen(seen);
  const { container, draw } = render(<ActivityList />);
  expect(container.textContent).toContain('Enable read receipts');
  expect(container.textContent).not.toContain('Activity View');
  expect(seen).not.toHaveBeenCalled();
  // Drawing nothing takes the list off the page, and that is the moment when the activity counts
  // as seen, once and not before.
  draw(null);
  expect(seen).toHaveBeenCalledTimes(1);
  stop();
});
