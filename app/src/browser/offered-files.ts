import { existsSync } from 'node:fs';
import { isAbsolute, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { DesktopHost } from '../../../host/contract';
import { localized } from '../intl';

/** Line breaks, and what turns the direction of a text: by them a path could hide another one, or its own end. */
const MISLEADING = /[\p{Cc}\p{Zl}\p{Zp}\u202a-\u202e\u2066-\u2069]/u;

/** What a link wants to have attached, as office programs and scanners write it: "mailto:?attach=/tmp/Offer.odt". */
export function offeredFiles({ search }: URL): string[] {
  // In such links it is no blank.
  const fields = new URLSearchParams(search.replaceAll('+', '%2B'));
  return fields.getAll('attach').flatMap(place => {
    try {
      const path = pathOf(place);
      // Whoever is asked about it must see where it really leads.
      return isAbsolute(path) && !MISLEADING.test(path) ? [resolve(path)] : [];
    } catch {
      return [];
    }
  });
}

/** Most programs write "file://" before the plain path, where "#" and "%" belong to the name. Some write an address. */
function pathOf(place: string): string {
  if (!/^file:/i.test(place)) return place;
  const written = place.slice('file://'.length);
  return existsSync(written) ? written : fileURLToPath(place);
}

/** Opens them to the pages if the person agrees: a web page can write such a link, too. */
export async function mayAttach(
  { dialogs, files }: Pick<DesktopHost, 'dialogs' | 'files'>,
  paths: readonly string[],
): Promise<boolean> {
  const { response } = await dialogs.messageBox({
    type: 'question',
    message: localized('Attach to a new message?'),
    detail: paths.join('\n'),
    buttons: [localized('Cancel'), localized('Attach File')],
    defaultId: 0,
    cancelId: 0,
  });
  if (response !== 1) return false;
  for (const path of paths) files.allow(path);
  return true;
}
