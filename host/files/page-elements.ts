import { stat } from 'node:fs/promises';
import type { ChromiumPage } from '../chromium-page';
import type { HostWindow } from '../contract';
import type { PageServices } from '../page-services';
import type { OpenPlaces } from './open-places';

/** Gives pages files that lie on the disk, which a script cannot make. */
export function answerFileHandovers(
  pages: PageServices,
  places: OpenPlaces,
  pageOf: (window: HostWindow) => ChromiumPage | null,
) {
  pages.answer('files:fill-input', async (window, path, key) => {
    places.check(path, 'read');
    // Whoever has the file can ask for its path, and may write there from then on.
    const place = places.check(path, 'write');
    if (!(await stat(place)).isFile()) throw new Error(`${path} is no file`);
    const page = pageOf(window);
    if (page) await aboutKept(page, Number(key), 'DOM.setFileInputFiles', { files: [place] });
  });
}

/** Only Chromium knows where the file lies that a page keeps under this number. Empty for one that a script made. */
export async function pathOfKeptFile(page: ChromiumPage, key: number): Promise<string> {
  const answer = await aboutKept<{ path: string }>(page, key, 'DOM.getFileInfo');
  return answer?.path ?? '';
}

async function aboutKept<Answer>(
  page: ChromiumPage,
  key: number,
  method: string,
  params?: object,
): Promise<Answer | undefined> {
  const { result } = await page.send<{ result: { objectId?: string } }>('Runtime.evaluate', {
    expression: `quenbyHost.kept(${key})`,
  });
  const { objectId } = result;
  if (!objectId) return undefined;
  try {
    return await page.send<Answer>(method, { ...params, objectId });
  } finally {
    page.tell('Runtime.releaseObject', { objectId });
  }
}
