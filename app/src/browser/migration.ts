import { once } from 'node:events';
import type { DesktopHost, HostWindow } from '../../../host/contract';
import { PAGE_ORIGIN } from '../../../host/page-origin';
import { responseOf } from '../drovan/run-outcome';
import { isRTL, localized } from '../intl';
import { withoutSecrets } from '../utils/secret-stripping';

/** The engine says so when it takes long, and which page tells the person. */
const NOTICES: readonly Notice[] = [
  {
    sign: 'running migration',
    path: '/db-migration.html',
    title: () => localized('Updating Quenby Database...'),
    text: () => localized('Quenby is upgrading your email database and will start momentarily...'),
  },
  {
    sign: 'running vacuum',
    path: '/db-vacuum.html',
    title: () => localized('Preparing Quenby...'),
    text: () =>
      localized(
        'Quenby is optimizing your email database to save space and will start momentarily...',
      ),
  },
];

interface Notice {
  readonly sign: string;
  readonly path: string;
  readonly title: () => string;
  readonly text: () => string;
}

const pageOf = ({ title, text }: Notice) => `<!doctype html>
<html dir="${isRTL ? 'rtl' : 'ltr'}">
  <head>
    <meta charset="utf-8" />
    <title>${title()}</title>
    <link rel="stylesheet" href="db-status.css" />
  </head>
  <body>
    <p>${text()}</p>
    <progress></progress>
  </body>
</html>`;

/**
 * Has the engine bring the local database up to date. Fails with a text for the person. To be called
 * before the host is ready: most often the engine has ended by then.
 */
export async function migrateDatabase(host: DesktopHost, identityServer: string): Promise<void> {
  console.log('Running database migrations');
  const ready = once(host, 'ready');
  let status = null as HostWindow | null;
  let isOver = false;
  try {
    const outcome = await host.engines.run(
      'migrate',
      { identityServer },
      {
        onOutput(text) {
          const notice = NOTICES.find(({ sign }) => text.toLowerCase().includes(sign));
          if (!notice) return;
          void ready.then(() => {
            if (!isOver) status ??= showNotice(host, notice);
          });
        },
      },
    );
    responseOf('migrate', outcome);
    console.log(withoutSecrets(outcome.output + outcome.errorOutput));
  } finally {
    isOver = true;
    status?.destroy();
  }
}

/** A window that only tells: the program is not ready for anything else. */
function showNotice(host: DesktopHost, notice: Notice): HostWindow {
  const { path, title } = notice;
  host.serve(path, () => ({ contentType: 'text/html', body: pageOf(notice) }), 'public');
  const window = host.createAuxiliaryWindow({
    address: `${PAGE_ORIGIN}${path}`,
    title: title(),
    loadSettings: {},
    width: 350,
    height: 90,
    resizable: false,
  });
  window.on('close', event => event.preventDefault());
  window.once('page-loaded', () => window.show());
  return window;
}
