import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../../testing/page-in-process';
import { installHub } from '../../../global/hub';
import { File } from '../../models/file';

vi.mock('../../../platform/http-client', () => ({
  fetchFromAnywhere: (url: string, options: RequestInit) => fetch(url, options),
}));

let page: PageInProcess;
let hosted: typeof import('./hosted-files');

beforeAll(async () => {
  page = await PageInProcess.open({
    settings: { accounts: [{ id: 'a b', emailAddress: 'ann@example.org', __cls: 'Account' }] },
  });
  hosted = await import('./hosted-files');
});
afterAll(async () => {
  await page.close();
  await removePagePrograms();
});

it.each([
  [{ contentType: 'image/PNG; charset=binary', filename: 'a.zip' }, true],
  [{ contentType: 'application/zip', filename: 'a.png' }, false],
  [{ contentType: 'application/octet-stream', filename: 'a.PDF' }, true],
  [{ filename: 'a.html' }, false],
])('knows whether a tab shows %o', (file, isViewable) => {
  expect(hosted.isViewableInBrowser(new File(file))).toBe(isViewable);
});

/** What the browser keeps for the site beyond the page. */
function cachesInMemory() {
  const kept = new Map<string, Response>();
  const cache = {
    put: async (key: string, response: Response) => void kept.set(key, response),
    match: async (key: string) => kept.get(key)?.clone(),
    delete: async (key: string) => kept.delete(key),
  };
  return { open: async () => cache };
}

it('hands the files of drafts to the hosted service, or keeps them until it is there', async () => {
  let draft = { accountId: 'a b', files: [] as File[] };
  const session = {
    draft: () => draft,
    changes: { add: (fields: object) => (draft = { ...draft, ...fields }) },
  };
  installHub({ DraftStore: { sessionToWriteIn: async () => session } } as never);
  const requests: [string, RequestInit][] = [];
  let status = 200;
  vi.stubGlobal('caches', cachesInMemory());
  vi.stubGlobal('localStorage', { getItem: () => '{"token":"secret"}' });
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    requests.push([url, init]);
    if (status === 0) throw new TypeError('Failed to fetch');
    return new Response('', { status });
  });
  const source = new globalThis.File(['text'], 'a:b.txt', { type: 'text/plain' });
  await hosted.attachFromBrowser({ headerMessageId: 'h', source });
  const [file] = draft.files;
  expect(file).toMatchObject({ filename: 'a:b.txt', contentType: 'text/plain', size: 4 });
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  const [[url, { method, headers }]] = requests as [[string, { method: string; headers: Headers }]];
  expect(url).toMatch(new RegExp(`^https://.*/mail/a%20b/files/${file!.id}/a-b.txt$`));
  const readFromElsewhere = Object.assign(file!.clone(), { id: 'x' });
  expect(hosted.hostedFiles.placeOf(readFromElsewhere)).toBe(url.replace(file!.id, 'x'));
  expect([method, headers.get('Authorization')]).toEqual(['PUT', 'Basic c2VjcmV0Og==']);

  status = 413;
  await hosted.attachFromBrowser({ headerMessageId: 'h', source });
  expect(draft.files).toHaveLength(2);
  await vi.waitFor(() => expect(draft.files).toHaveLength(1));
  expect(page.dialogs).toEqual(['a:b.txt: The mail service takes no files of this size.']);

  status = 0;
  await hosted.attachFromBrowser({ headerMessageId: 'h', source });
  const waiting = draft.files[1]!;
  expect(hosted.hostedFiles.placeOf(waiting)).toMatch(/^blob:/);
  const { deliverWaitingFiles, rememberWaitingFiles } = await import('./waiting-files');
  await expect(deliverWaitingFiles('c', draft.files)).rejects.toThrow('Failed to fetch');
  // Its disk is full, or the file came too slowly.
  for (status of [500, 408]) {
    await expect(deliverWaitingFiles('c', draft.files)).rejects.toThrow(`HTTP ${status}`);
  }
  status = 200;
  requests.length = 0;
  // As several saves of a draft do.
  await Promise.all([1, 2].map(() => deliverWaitingFiles('c', draft.files)));
  await deliverWaitingFiles('c', draft.files);
  expect(requests.map(([address]) => new URL(address).pathname)).toEqual([
    `/mail/c/files/${waiting.id}/a-b.txt`,
  ]);
  expect(await (requests[0]![1].body as Blob).text()).toBe('text');
  expect(page.dialogs).toHaveLength(1);

  // As in private windows of some browsers.
  const refuse = async () => Promise.reject(new Error('The operation is insecure.'));
  vi.stubGlobal('caches', { has: refuse, open: refuse });
  await rememberWaitingFiles();
  status = 0;
  await hosted.attachFromBrowser({ headerMessageId: 'h', source });
  expect(page.dialogs.at(-1)).toMatch('could not reach the mail server');
});
