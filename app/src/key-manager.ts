import { SUPPORT_ADDRESS } from './config/service-addresses';
import type { Account } from './flux/models/account';
import { localized } from './intl';
import { appBridge } from './platform/app-bridge';
import {
  askApplication,
  type CredentialChange,
  type Credentials,
} from './platform/application-requests';
import { dialogBridge } from './platform/dialog-bridge';
import { shellBridge } from './platform/shell-bridge';

/** An account's secret settings, and how their names in the store end. */
const SECRETS = [
  ['imap_password', 'imap'],
  ['smtp_password', 'smtp'],
  ['refresh_token', 'refresh-token'],
] as const;

/**
 * Keeps passwords and tokens apart from the accounts that they belong to: encrypted, in the main
 * process. They are put back only into a copy for whoever has to sign in.
 */
class CredentialManager {
  /** Gives a copy of the account without its secrets, once these are safe. */
  async extractAndStoreAccountSecrets(account: Account): Promise<Account> {
    const secrets = SECRETS.map(
      ([setting, suffix]) => [nameOf(account, suffix), account.settings[setting]] as const,
    );
    await this.change({
      set: Object.fromEntries(secrets.filter(hasValue)),
      remove: secrets.filter(secret => !hasValue(secret)).map(([name]) => name),
    });
    return withSecrets(account, {});
  }

  /** @param keys the whole store, for callers that need many accounts */
  async insertAccountSecrets(account: Account, keys?: Credentials): Promise<Account> {
    return withSecrets(account, keys ?? (await this._getKeyHash()));
  }

  async deleteAccountSecrets(account: Account): Promise<void> {
    await this.change({ remove: SECRETS.map(([, suffix]) => nameOf(account, suffix)) });
  }

  async getPassword(keyName: string): Promise<string | undefined> {
    const keys = await untilItWorks(() => this._getKeyHash());
    return Object.hasOwn(keys, keyName) ? keys[keyName] : undefined;
  }

  async replacePassword(keyName: string, newVal: string): Promise<void> {
    await this.change({ set: { [keyName]: newVal } });
  }

  async deletePassword(keyName: string): Promise<void> {
    await this.change({ remove: [keyName] });
  }

  /**
   * Why no password can be kept now; null when it can. For those who are about to ask for one: storing
   * it would fail, and end the program.
   */
  obstacle(): Promise<string | null> {
    return askApplication('credentials:obstacle');
  }

  /** All secrets by name; none when they cannot be read. */
  _getKeyHash(): Promise<Credentials> {
    return askApplication('credentials:read');
  }

  /** The changes of all windows happen in the order in which the main process hears of them. */
  private change(change: CredentialChange): Promise<void> {
    return untilItWorks(() => askApplication('credentials:change', change));
  }
}

export const KeyManager = new CredentialManager();

function nameOf(account: Account, suffix: string): string {
  return `${account.emailAddress}-${suffix}`;
}

function hasValue(
  secret: readonly [name: string, value: string | undefined],
): secret is readonly [string, string] {
  return secret[1] !== undefined && secret[1] !== null;
}

/** A copy that has exactly the secrets in `keys`. */
function withSecrets(account: Account, keys: Credentials): Account {
  const copy = account.clone();
  for (const [setting, suffix] of SECRETS) {
    const name = nameOf(account, suffix);
    if (Object.hasOwn(keys, name)) copy.settings[setting] = keys[name];
    else delete copy.settings[setting];
  }
  return copy;
}

/** Without a safe place for passwords the client cannot go on: it asks again until the person gives up. */
async function untilItWorks<Result>(act: () => Promise<Result>): Promise<Result> {
  for (;;) {
    try {
      return await act();
    } catch (error) {
      await tryAgainOrQuit(error as Error);
    }
  }
}

/** Resolves when the person wants to try again. They may only have closed the keyring's question. */
async function tryAgainOrQuit(error: Error): Promise<void> {
  const help = SUPPORT_ADDRESS ? [localized('Quenby Help')] : [];
  const buttons = [localized('Try Again'), ...help, localized('Quit')];
  const { response } = await dialogBridge.showMessageBox({
    type: 'error',
    message: error.message ? localized(error.message) : reasonToGiveUp(),
    buttons,
    cancelId: buttons.length - 1,
  });
  if (response === 0) return;
  if (SUPPORT_ADDRESS && response === 1) {
    await shellBridge.openExternal(SUPPORT_ADDRESS).catch(() => {});
  }
  // The person knows already, and nobody else can mend it.
  Object.assign(error, { noSentry: true });
  appBridge.quit();
  throw error;
}

function reasonToGiveUp(): string {
  return SUPPORT_ADDRESS
    ? localized(
        'Quenby could not store your password securely. For more information, visit %@',
        SUPPORT_ADDRESS,
      )
    : localized(
        'Quenby could not store your password securely because encryption is not available on this system.',
      );
}
