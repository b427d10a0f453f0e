// @vitest-environment jsdom
import { act, type ReactElement } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { installHubForAccounts } from '../../../../testing/client-hub';
import { removeRendered, render } from '../../../../testing/render';
import { Contact } from '../../../src/flux/models/contact';
import { Message } from '../../../src/flux/models/message';
import { OpenTrackingIcon } from './open-tracking-icon';
import { OpenTrackingMessageStatus } from './open-tracking-message-status';

const { state } = vi.hoisted(() => ({ state: { opened: null as any } }));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  Actions: { openPopover: (content: object) => (state.opened = content) },
  Tracking: { OPEN_TRACKING_ID: 'open-tracking' },
}));
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../src/components/retina-img')),
  ...(await import('../../../src/components/tracking-events')),
}));

beforeEach(() => {
  installHubForAccounts([]);
  vi.stubGlobal('AppEnv', { config: { get: () => false, onDidChange: () => ({ dispose() {} }) } });
});
afterEach(removeRendered);

const person = (name: string) => new Contact({ name, email: `${name}@example.org` });
const message = (value: object | null, fields: object = {}) =>
  new Message({ to: [person('ben'), person('eva')], ...fields }).directlyAttachMetadata(
    'open-tracking',
    value,
  );
const [closed, opened] = [message({ open_count: 0 }), message({ open_count: 3, open_data: [] })];
const draft = message({ open_count: 9 }, { draft: true });

it.each([
  ['no messages', [], ''],
  ['nothing that was tracked', [message(null)], ''],
  ['no result yet', [message({ tracking_token: 't' })], ''],
  ['an earlier one that was opened', [opened, closed, draft], 'This message has not been opened'],
  ['a last one that was opened', [closed, opened, draft], '3 opens'],
])('says of the last message of a conversation with %s', (_, __messages, title) => {
  const { container } = render(<OpenTrackingIcon thread={{ __messages } as never} />);
  expect((container.firstElementChild as HTMLElement).title).toBe(title);
});

it.each([
  [null, ''],
  [0, 'No opens'],
  [1, '1 open'],
  [999, '999 opens'],
  [1000, '999+ opens'],
])('writes beside a message that was opened %s times', (open_count, text) => {
  const { container } = render(<OpenTrackingMessageStatus message={message({ open_count })} />);
  expect(container.textContent!.trim()).toBe(text);
});

it('lists who it was, as far as that is known', () => {
  const events = [{ recipient: 'eva@example.org' }, { recipient: 'cem@example.org' }, {}];
  const open_data = events.map(event => ({ ...event, timestamp: 0 }));
  const shown = message({ open_count: 3, open_data });
  const { container } = render(<OpenTrackingMessageStatus message={shown} />);
  act(() => {
    container.firstElementChild!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  });
  const popover = render(state.opened as ReactElement).container;
  const names = [...popover.querySelectorAll('.name')].map(({ textContent }) => textContent);
  expect(names).toEqual(['eva', 'Someone', 'Someone']);
});
