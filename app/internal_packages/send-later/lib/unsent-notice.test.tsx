// @vitest-environment jsdom
import { afterEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../testing/render';
import { UnsentNotice } from './unsent-notice';

const stored = vi.hoisted(() => ({ drafts: [] as object[] }));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../src/intl')),
  ...(await import('../../../src/drovan/error-strings')),
  Actions: {},
  DatabaseStore: { findAll() {} },
  Message: { attributes: { draft: { equal() {} }, pluginMetadata: { contains() {} } } },
  SendSchedules: await import('../../../src/flux/models/send-schedule'),
  isBegunByColleague: (id: string) => id === 'colleague',
}));
vi.mock('quenby-observables', () => ({
  fromQuery: () => ({
    subscribe(show: (drafts: object[]) => void) {
      show(stored.drafts);
      return { unsubscribe() {} };
    },
  }),
}));
vi.mock('quenby-component-kit', async () => ({
  ...(await import('../../../src/components/use-passing-time')),
  Notification: ({ title }: { title: string }) => title,
}));
afterEach(removeRendered);

const unsent = (headerMessageId: string, subject: string, daysAgo = 0) => ({
  headerMessageId,
  subject,
  date: new Date(Date.now() - daysAgo * 86_400_000),
  isHidden: () => false,
  metadataForPluginId: () => ({ sendFailed: true, error: '' }),
});

it.each([
  ['', [unsent('colleague', 'Theirs')]],
  ['Own', [unsent('colleague', 'Theirs', 1), unsent('own', 'Own')]],
  // Nobody may be left who has begun it.
  ['Theirs of yesterday', [unsent('colleague', 'Theirs of yesterday', 1)]],
])('tells somebody in a shared mailbox of the unsent letter %j', (subject, drafts) => {
  stored.drafts = drafts;
  const text = subject && `Quenby could not send this message: ${subject}`;
  expect(render(<UnsentNotice />).container.textContent).toBe(text);
});
