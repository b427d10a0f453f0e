/** What every page of the client stands on: its environment, its settings and the replica. */
import { BrowserAppEnv } from '../../src/environment/browser/browser-app-env';
import { installHub, type ExportsHub } from '../../src/global/hub';
import { setBrowserDatabaseWorkerUrl } from '../../src/services/browser-database';
import '../../src/utils/promise-extensions';
import { loadBrowserLocalization, loadFirstTexts } from '../interface-language';

interface SeededAccount {
  readonly id: string;
  readonly emailAddress: string;
  readonly name: string;
}

/** Stores read the settings when they load, so that none may be loaded before this. */
export async function installEnvironment(
  personKey: string,
  account?: SeededAccount,
): Promise<void> {
  await loadFirstTexts();
  await loadBrowserLocalization(personKey);
  const { config } = new BrowserAppEnv(personKey, '0.0.0-web');
  if (!account) return;
  config.set('accounts', [{ ...account, provider: 'imap', settings: {} }]);
  config.set('accountsVersion', 1);
}

/** Opens the replica that all of these pages share. */
export async function openDatabaseStore() {
  setBrowserDatabaseWorkerUrl(new URL('db-worker.js', import.meta.url).href);
  const { DatabaseStore } = await import('../../src/flux/stores/database-store');
  await DatabaseStore.opening;
  return DatabaseStore;
}

/** The stores and components, as the client's own page has them. */
export function loadExports(): ExportsHub {
  require('quenby-observables');
  const exports: ExportsHub = require('quenby-exports');
  installHub(exports);
  return exports;
}
