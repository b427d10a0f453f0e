import type { HostSecrets } from '../../../host/contract';
import { isHash } from '../flux/models/utils/plain-objects';
import { localized } from '../intl';
import type { CredentialChange, Credentials } from '../platform/application-requests';
import type { ConfigPersistenceManager, StoredCredentials } from './config-persistence-manager';

/** Encrypted bytes as they lie in the settings. */
interface StoredBytes {
  readonly type: 'Buffer';
  readonly data: readonly number[];
}

/**
 * Passwords and tokens by name, encrypted together into one setting. All windows change them here, one
 * after the other: each change rewrites the whole, and would undo one made beside it.
 */
export class CredentialStore {
  private lastChange: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly config: Pick<ConfigPersistenceManager, 'settings' | 'setCredentials'>,
    private readonly secrets: HostSecrets,
  ) {}

  /** Empty when the stored value cannot be read. */
  async read(): Promise<Credentials> {
    return (await this.decrypt()) ?? {};
  }

  /** Resolves when the file holds the change. A failed change keeps none from its turn. */
  change(change: CredentialChange): Promise<void> {
    const done = this.lastChange.then(() => this.apply(change));
    this.lastChange = done.catch(() => {});
    return done;
  }

  /** Why nothing can be stored now; null when nothing stands in the way. */
  async obstacle(): Promise<string | null> {
    return (await this.secrets.isAvailable()) ? null : unavailableText();
  }

  private async apply({ set = {}, remove = [] }: CredentialChange) {
    const obstacle = await this.obstacle();
    if (obstacle) throw new Error(obstacle);
    const present = await this.decryptForChange();
    const next = Object.entries({ ...present, ...set }).filter(([name]) => !remove.includes(name));
    const bytes = await this.secrets.encrypt(JSON.stringify(Object.fromEntries(next)));
    const credentials: StoredBytes = { type: 'Buffer', data: [...bytes] };
    this.config.setCredentials({
      credentials,
      ...(!present && { unreadableCredentials: this.withUnreadable() }),
    });
  }

  /** Null when there is something that cannot be read. */
  private async decryptForChange(): Promise<Credentials | null> {
    const present = await this.decrypt();
    if (present) return present;
    // Perhaps the keyring was only locked. When it opens for this, the old value can be read too.
    await this.secrets.encrypt('');
    return this.decrypt();
  }

  private async decrypt(): Promise<Credentials | null> {
    const bytes = bytesOf(this.config.settings.credentials);
    if (!bytes) return {};
    try {
      return credentialsIn(await this.secrets.decrypt(bytes));
    } catch (error) {
      console.error('Quenby encountered an error reading passwords from the keychain.');
      console.error(error);
      return null;
    }
  }

  /** Whoever finds the lost key again finds the passwords too. */
  private withUnreadable(): readonly unknown[] {
    const { credentials, unreadableCredentials = [] } = this.config.settings as StoredCredentials;
    return [...unreadableCredentials, credentials];
  }
}

function bytesOf(stored: unknown): Uint8Array | null {
  if (stored === undefined || stored === null || stored === 'null') return null;
  if (typeof stored === 'string') return Buffer.from(stored, 'utf8');
  return Uint8Array.from((stored as StoredBytes).data ?? []);
}

function credentialsIn(text: string): Credentials {
  try {
    const credentials = JSON.parse(text);
    return isHash(credentials) ? (credentials as Credentials) : {};
  } catch {
    return {};
  }
}

function unavailableText(): string {
  const text = localized(
    'Quenby could not store your password securely because encryption is not available on this system.',
  );
  if (process.platform !== 'linux') return text;
  const advice = localized(
    ' On Linux, Quenby requires a secret service such as GNOME Keyring or KWallet. Please ensure one is installed and running, then restart Quenby.',
  );
  return text + advice;
}
