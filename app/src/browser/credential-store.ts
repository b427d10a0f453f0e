import type { HostSecrets } from '../../../host/contract';
import { OtherKey } from '../../../host/secrets/secret-store';
import { isHash } from '../flux/models/utils/plain-objects';
import { localized } from '../intl';
import type { CredentialChange, Credentials } from '../platform/application-requests';
import type { ConfigPersistenceManager, StoredCredentials } from './config-persistence-manager';

/** Encrypted bytes as they lie in the settings. */
interface StoredBytes {
  readonly type: 'Buffer';
  readonly data: readonly number[];
}

interface ReadCredentials {
  readonly credentials: Credentials;
  /** What else is stored: for other keyrings, as far as we know. */
  readonly others: readonly unknown[];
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
    return (await this.decrypt())?.credentials ?? {};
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
    const { credentials: present, others } = await this.decryptForChange();
    const next = Object.entries({ ...present, ...set }).filter(([name]) => !remove.includes(name));
    const bytes = await this.secrets.encrypt(JSON.stringify(Object.fromEntries(next)));
    const credentials: StoredBytes = { type: 'Buffer', data: [...bytes] };
    this.config.setCredentials({ credentials, unreadableCredentials: others });
  }

  private async decryptForChange(): Promise<ReadCredentials> {
    const present = await this.decrypt();
    if (present) return present;
    // Perhaps the keyring was only locked. When it opens for this, the old value can be read too.
    await this.secrets.encrypt('');
    return (await this.decrypt()) ?? { credentials: {}, others: this.stored() };
  }

  /** Null when there is something, and nothing that can be read. */
  private async decrypt(): Promise<ReadCredentials | null> {
    const stored = this.stored();
    if (stored.length === 0) return { credentials: {}, others: [] };
    for (const one of stored.toReversed()) {
      try {
        const text = await this.secrets.decrypt(bytesOf(one)!);
        return { credentials: credentialsIn(text), others: stored.filter(other => other !== one) };
      } catch (error) {
        console.error('Quenby encountered an error reading passwords from the keychain.');
        console.error(error);
        // While the keyring is locked, each further try would ask the person anew.
        if (!(error instanceof OtherKey)) return null;
      }
    }
    return null;
  }

  /**
   * The newest comes last. Whoever works on two desktops has a keyring on each, and whoever finds a lost key
   * again finds the passwords too.
   */
  private stored(): readonly unknown[] {
    const { credentials, unreadableCredentials = [] } = this.config.settings as StoredCredentials;
    return [...unreadableCredentials, credentials].filter(bytesOf);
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
