import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { PageInProcess, removePagePrograms } from '../../../../../testing/page-in-process';
import { installHub } from '../../../global/hub';
import { File } from '../../models/file';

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

it('hands the files of drafts to the hosted service', async () => {
  let draft = { accountId: 'a b', files: [] as File[] };
  const session = {
    draft: () => draft,
    changes: { add: (fields: object) => (draft = { ...draft, ...fields }) },
  };
  installHub({ DraftStore: { sessionForClientId: async () => session } } as never);
  const requests: [string, RequestInit][] = [];
  let status = 200;
  vi.stubGlobal('localStorage', { getItem: () => '{"token":"secret"}' });
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    requests.push([url, init]);
    return new Response('', { status });
  });
  const source = new globalThis.File(['text'], 'a:b.txt', { type: 'text/plain' });
  await hosted.attachFromBrowser({ headerMessageId: 'h', source });
  const [file] = draft.files;
  expect(file).toMatchObject({ filename: 'a:b.txt', contentType: 'text/plain', size: 4 });
  const [[url, { method, headers }]] = requests as [[string, RequestInit]];
  expect(url).toMatch(new RegExp(`^https://.*/mail/a%20b/files/${file!.id}/a-b.txt$`));
  expect(url).toBe(hosted.hostedFiles.placeOf(file!));
  expect([method, headers]).toEqual([
    'PUT',
    expect.objectContaining({ Authorization: 'Basic c2VjcmV0Og==' }),
  ]);

  status = 413;
  await hosted.attachFromBrowser({ headerMessageId: 'h', source });
  expect(draft.files).toHaveLength(1);
  expect(page.dialogs).toEqual(['upload failed: HTTP 413']);
});
