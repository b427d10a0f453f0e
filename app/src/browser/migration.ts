import type { DesktopHost, HostWindow } from '../../../host/contract';
import { PAGE_ORIGIN } from '../../../host/page-origin';
import type { EngineOutcome } from '../platform/host-requests';
import { withoutSecrets } from '../utils/secret-stripping';
import { localized } from '../intl';

/** The engine says so when it takes long, and which page tells the person. */
const STATUS_PAGES = [
  ['running migration', 'db-migration'],
  ['running vacuum', 'db-vacuum'],
] as const;

/** Has the engine bring the local database up to date. Fails with a text for the person. */
export async function migrateDatabase(host: DesktopHost, identityServer: string): Promise<void> {
  console.log('Running database migrations');
  let status: HostWindow | null = null;
  try {
    const outcome = await host.engines.run(
      'migrate',
      { identityServer },
      {
        onOutput(text) {
          const page = STATUS_PAGES.find(([sign]) => text.toLowerCase().includes(sign))?.[1];
          if (page) status ??= showStatus(host, page);
        },
      },
    );
    checkOutcome(outcome);
  } finally {
    (status as HostWindow | null)?.destroy();
  }
}

/** A window that only tells: the program is not ready for anything else. */
function showStatus(host: DesktopHost, page: string): HostWindow {
  const window = host.createAuxiliaryWindow({
    address: `${PAGE_ORIGIN}/${page}.html`,
    loadSettings: {},
    width: 350,
    height: 90,
    resizable: false,
  });
  window.on('close', event => event.preventDefault());
  window.once('page-loaded', () => window.show());
  return window;
}

/** The engine's last line is its answer: an object, without a line break behind it. */
function checkOutcome({ code, signal, output, errorOutput }: EngineOutcome) {
  const log = withoutSecrets(output + errorOutput);
  const answer = objectIn(output.slice(output.lastIndexOf('\n') + 1));
  if (!answer || (code !== 0 && typeof answer.error !== 'string')) {
    const exit = signal ? `signal ${signal}` : code;
    throw new Error(`${localized('An unknown error has occurred')} drovan: ${exit}. ${log}`);
  }
  if (code !== 0) {
    const service = answer.error_service ? ` (${String(answer.error_service).toUpperCase()})` : '';
    throw new Error(`${answer.error}${service}`);
  }
  console.log(log);
}

function objectIn(text: string): Record<string, unknown> | null {
  try {
    const value = JSON.parse(text);
    return typeof value === 'object' ? value : null;
  } catch {
    return null;
  }
}
