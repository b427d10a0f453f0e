// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { removeRendered, render } from '../../../../../testing/render';
import { ActivitySidebar } from './activity-sidebar';

/**
 * One object stands behind all the mocked stores. A test changes its fields and then calls
 * change(), which wakes every listener, as a real store does when it has news.
 */
const { page, SendDraftTask, GetManyRFC2822Task } = vi.hoisted(() => {
  const listeners = new Set<() => void>();
  const listen = (listener: () => void) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  return {
    page: {
      tasks: [] as object[],
      phrase: null as string | null,
      syncState: {},
      listen,
      change: () => listeners.forEach(listener => listener()),
      showProgress: () => {},
    },
    SendDraftTask: class {
      /**
       * A silent sending has no label, which is how SyncbackActivity comes to its general text.
       */
      constructor(readonly isSilent = false) {}
      label = () => (this.isSilent ? undefined : 'Sending message');
      numberOfImpactedItems = () => 1;
    },
    GetManyRFC2822Task: class {
      readonly id = 'export';
      constructor(readonly progress?: object) {}
    },
  };
});
vi.mock('quenby-component-kit', () => import('../../../../src/components/use-stores'));
vi.mock('quenby-exports', async () => ({
  ...(await import('../../../../src/intl')),
  ...(await import('../../../../src/utils/imap-utf7')),
  ...{ SendDraftTask, GetManyRFC2822Task },
  Platform: { systemLanguage: 'en-US' },
  Actions: {
    expandSyncState: {
      // Keeps the sidebar's callback, so a test can ask for the details as another part of the
      // program would.
      listen(listener: () => void) {
        page.showProgress = listener;
        return () => {};
      },
    },
  },
  AccountStore: {
    // The id "gone" plays an account that was removed while its sync state is still there.
    accountForId: (id: string) => (id === 'gone' ? undefined : { emailAddress: `${id}@a.b` }),
  },
  TaskQueue: { listen: page.listen, queue: () => page.tasks },
  ReplicaBootstrapStore: { listen: page.listen, getSummaryPhrase: () => null },
  FolderSyncProgressStore: {
    listen: page.listen,
    getSummary: () => ({ phrase: page.phrase }),
    getSyncState: () => page.syncState,
  },
}));

const archiving = (count: number) => ({
  label: () => 'Archiving',
  numberOfImpactedItems: () => count,
});
/**
 * By default both shares are 1, so a busy folder has no percentage left to show.
 */
const folder = (busy: boolean, scanProgress = 1, bodyProgress = 1) => ({
  ...{ busy, scanProgress, bodyProgress },
});

let panel: HTMLElement;
beforeEach(() => {
  Object.assign(page, { tasks: [], phrase: null, syncState: {} });
  panel = render(<ActivitySidebar />).container;
});
afterEach(removeRendered);

const texts = () => [...panel.querySelectorAll('.item')].map(item => item.textContent);
/**
 * The fields have to be set before the listeners run, because they read the stores at once. act
 * then draws the result before the test goes on.
 */
const show = (news: Partial<typeof page>) => act(() => (Object.assign(page, news), page.change()));

// Three sendings of one item each add up to (3). An export without progress has a total of 0 and
// is still being prepared; with 500 of 2000 done it shows both numbers in the form of the system
// language, hence "2,000".
it.each([
  ['nothing', [], []],
  ['sending', Array.from({ length: 3 }, () => new SendDraftTask()), ['Sending message...(3)']],
  ['a silent sending', [new SendDraftTask(true)], ['Applying changes...']],
  ['an export that begins', [new GetManyRFC2822Task()], ['Preparing export...']],
  [
    'an export with failures',
    [new GetManyRFC2822Task({ total: 2000, exported: 500, failed: 3 })],
    ['Exporting... 500 / 2,000 (3 failed)'],
  ],
  ['other changes', [archiving(2)], ['Syncing your mailbox...']],
])('tells of %s', (_what, tasks, expected) => {
  show({ tasks });
  expect(texts()).toEqual(expected);
});

// While the line is closed only the phrase is seen. Opened, the two archivings become one entry of
// 2 + 1000 = 1,002, the account that is gone is left out, and "new" has a heading but no folders.
it('shows every folder to whoever asks for it, until they have seen enough', () => {
  show({
    tasks: [archiving(2), archiving(1000)],
    phrase: 'Scanning messages',
    syncState: {
      gone: { INBOX: folder(true) },
      new: {},
      ann: {
        INBOX: folder(false),
        '&-Co': folder(true, 0.995),
        Sent: folder(true, 1, 0.5),
        Trash: folder(true),
      },
    },
  });
  expect(texts()).toEqual(['Scanning messages...']);
  act(() => page.showProgress());
  const folders = () => [...panel.querySelectorAll('.folder')].map(line => line.textContent);
  expect(panel.querySelector('.pending')!.textContent).toBe('Archiving...(1,002)');
  expect([...panel.querySelectorAll('h2')].map(name => name.textContent)).toEqual([
    'new@a.b',
    'ann@a.b',
  ]);
  // "&-" is how IMAP's UTF-7 writes a plain "&". A share of 0.995 is 99.5 percent and rounds up to
  // 100, though the scan is not finished.
  expect(folders()).toEqual([
    'INBOX ',
    '&Co Scanning (100%)',
    'Sent Caching mail (50%)',
    'Trash Scanning...',
  ]);
  // "Hide" has no handler of its own: the click rises to the item around it, which closes the
  // details.
  act(() => panel.querySelector<HTMLElement>('.hide')!.click());
  expect(texts()).toEqual(['Scanning messages...']);
});

it('opens and closes by its line', () => {
  show({ tasks: [archiving(1)] });
  const press = () => act(() => panel.querySelector('button')!.click());
  press();
  // The sync state is empty here, so the account list says that it is still looking.
  expect(texts()).toEqual(['Syncing your mailbox...HideArchiving...(1)Looking for accounts...']);
  press();
  expect(texts()).toEqual(['Syncing your mailbox...']);
});
