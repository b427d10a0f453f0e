import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { HostSecrets } from '../contract';
import { isSecretServiceAnswering, readOrMakeKeys } from './secret-service';

const CIPHER = 'aes-256-gcm';
const FORMAT = Buffer.from('v1');
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
/** Callers wait for this answer before they show anything. */
const PROBE_LIMIT_MS = 2000;

/** What the open keyring cannot read may be for another one: each desktop has its own. */
export class OtherKey extends Error {}

/**
 * Encrypts what must not lie on disk in clear. The key lives in the desktop's keyring and, once
 * read, in this process's memory; never beside the data.
 */
export class SecretStore implements HostSecrets {
  private keys: Promise<readonly Buffer[]> | undefined;

  /** @param untilAskable resolves when the person can be asked to unlock the keyring */
  constructor(private readonly untilAskable: () => Promise<void> = async () => {}) {}

  async isAvailable(): Promise<boolean> {
    return this.keys !== undefined || (await isSecretServiceAnswering(PROBE_LIMIT_MS));
  }

  async encrypt(text: string): Promise<Uint8Array> {
    const [key] = await this.loadKeys();
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv(CIPHER, key!, nonce);
    const sealed = [cipher.update(text, 'utf8'), cipher.final()];
    return Buffer.concat([FORMAT, nonce, ...sealed, cipher.getAuthTag()]);
  }

  async decrypt(bytes: Uint8Array): Promise<string> {
    const sealed = Buffer.from(bytes);
    if (!sealed.subarray(0, FORMAT.length).equals(FORMAT)) {
      throw new OtherKey('These bytes were not encrypted by Quenby');
    }
    for (const key of await this.loadKeys()) {
      const text = open(sealed.subarray(FORMAT.length), key);
      if (text !== null) return text;
    }
    throw new OtherKey("The keyring's key does not fit these bytes");
  }

  /** Asked once; a failure (a keyring left locked) is asked again by the next caller. */
  private loadKeys(): Promise<readonly Buffer[]> {
    this.keys ??= readOrMakeKeys(this.untilAskable).catch(error => {
      this.keys = undefined;
      throw error;
    });
    return this.keys;
  }
}

/** Null when the key doesn't fit or the bytes were changed. */
function open(sealed: Buffer, key: Buffer): string | null {
  try {
    const decipher = createDecipheriv(CIPHER, key, sealed.subarray(0, NONCE_BYTES), {
      authTagLength: TAG_BYTES,
    });
    decipher.setAuthTag(sealed.subarray(-TAG_BYTES));
    const text = decipher.update(sealed.subarray(NONCE_BYTES, -TAG_BYTES));
    return Buffer.concat([text, decipher.final()]).toString('utf8');
  } catch {
    return null;
  }
}
