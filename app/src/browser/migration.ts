import { once } from 'node:events';
import type { DesktopHost, HostWindow } from '../../../host/contract';
import { PAGE_ORIGIN } from '../../../host/page-origin';
import { responseOf } from '../drovan/run-outcome';
import { withoutSecrets } from '../utils/secret-stripping';

/** The engine says so when it takes long, and which page tells the person. */
const NOTICES = [
  { sign: 'running migration', page: 'db-migration', title: 'Updating Quenby Database...' },
  { sign: 'running vacuum', page: 'db-vacuum', title: 'Preparing Quenby...' },
] as const;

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
function showNotice(host: DesktopHost, { page, title }: (typeof NOTICES)[number]): HostWindow {
  const window = host.createAuxiliaryWindow({
    address: `${PAGE_ORIGIN}/${page}.html`,
    title,
    loadSettings: {},
    width: 350,
    height: 90,
    resizable: false,
  });
  window.on('close', event => event.preventDefault());
  window.once('page-loaded', () => window.show());
  return window;
}
