/** The first script of every window: loads the client into it, and says so when that fails. */
import type { LoadSettings } from '../environment/load-settings';
import type { AppBoot } from '../platform/app-boot';
import { askHost } from '../platform/host-requests';
import { showBootFailure } from './boot-failure';
import { drawFirstIcons } from './first-icons';
import { askFirstQueries } from './first-queries';
import { restoreKeptStorage } from './kept-storage';
import { runScript } from './run-script';
import { showSplash } from './splash';

declare global {
  interface Window {
    /** Set by the client's bundle: fails when the window cannot begin. */
    quenbyStart?: Promise<unknown>;
  }
}

async function boot() {
  const { loadSettings, app } = window.quenbyHost!.boot;
  const { windowType } = loadSettings as unknown as LoadSettings;
  const { userPackages, developerToolsAvailable, firstQueries, keptEntries } =
    app as unknown as AppBoot;
  // The page's policy refuses it anyway. The tools that drive windows in tests cannot do without.
  if (!developerToolsAvailable) window.eval = refuseEvaluation;
  if (windowType === 'onboarding') showSplash();
  // Its reader starts while the client's code is loading. A failure is told to those who need it.
  askHost('database:open').catch(() => {});
  if (windowType === 'default') askFirstQueries(firstQueries);
  // All at once: they run in this order, but need not wait for each other on their way.
  const scripts = Promise.all([
    ...userPackages.map(({ script }) => runScript(script).catch(console.error)),
    runScript('client.js'),
  ]);
  // None of them runs before this turn has ended, and stores read the storage as soon as they load.
  if (windowType === 'default') restoreKeptStorage(keptEntries);
  // What else takes Chromium time is done meanwhile: it goes through all languages when it first formats.
  if (windowType === 'default') drawFirstIcons();
  new Intl.DateTimeFormat();
  await scripts;
  await window.quenbyStart;
  AppEnv.loadTime = Math.round(performance.now());
  if (!AppEnv.inSpecMode()) console.log(`Window load time: ${AppEnv.loadTime}ms`);
}

function refuseEvaluation(): never {
  throw new Error('Sorry, Quenby does not support window.eval() for security reasons.');
}

boot().catch(showBootFailure);
