import { join } from 'node:path';
import type { DesktopHost } from '../../../host/contract';
import { attachmentFiles, folderFiles, pageFiles } from '../../../host/folder-files';
import { ATTACHMENT_HOST } from '../../../host/schemes';
import { PREVIEW_SECURITY_POLICY } from './content-security-policy';
import { getFirstExistingPath, XDG_DATA_PATHS } from './desktop/xdg-paths';

interface ServedFolders {
  readonly configDirPath: string;
  readonly resourcePath: string;
  readonly safeMode: boolean;
}

/**
 * The files that pages load: their own, those of feature packages, and for the messages in them the
 * pictures among the attachments.
 */
export function servePages(
  host: DesktopHost,
  { configDirPath, resourcePath, safeMode }: ServedFolders,
) {
  // A package of the person's own takes the place of one that comes with the program.
  const packages = folderFiles([
    ...(safeMode ? [] : [join(configDirPath, 'dev', 'packages')]),
    join(configDirPath, 'packages'),
    join(resourcePath, 'internal_packages'),
  ]);
  host.serve('/', pageFiles(join(resourcePath, 'static')), 'public');
  const preview = {
    contentType: 'text/html',
    body: { file: join(resourcePath, 'static', 'quick-preview.html') },
    contentSecurityPolicy: PREVIEW_SECURITY_POLICY,
  };
  host.serve('/quick-preview.html', () => preview, 'public');
  host.serve('/packages/', packages, 'pages');
  // The desktop's icon theme may have its own picture of us. The page names it, and Chromium gives it
  // to the window.
  const icon =
    getFirstExistingPath(XDG_DATA_PATHS, join('pixmaps', 'quenby.png')) ??
    join(resourcePath, 'static', 'images', 'quenby.png');
  host.serve('/window-icon', () => ({ contentType: 'image/png', body: { file: icon } }), 'public');
  host.serveScheme('*', packages);
  host.serveScheme(ATTACHMENT_HOST, attachmentFiles(join(configDirPath, 'files')));
}
