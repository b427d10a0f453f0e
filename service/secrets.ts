import { createCipheriv, createDecipheriv, hash, randomBytes, timingSafeEqual } from 'node:crypto';

/** Unguessable, and fit for addresses and headers. */
export function newToken(bytes = 32): string {
  return randomBytes(bytes).toString('base64url');
}

/** Under which a token is stored: whoever reads the database cannot use it. */
export function tokenHash(token: string): string {
  return hash('sha256', token);
}

/** Takes the same time wherever the texts differ. */
export function areEqual(one: string, other: string): boolean {
  return timingSafeEqual(Buffer.from(tokenHash(one)), Buffer.from(tokenHash(other)));
}

/** For passwords that have to be told to other servers. */
export class SecretBox {
  constructor(private readonly key: Buffer) {
    if (key.length !== 32) throw new Error('The key for passwords has to be 32 bytes long.');
  }

  close(text: string): string {
    const start = randomBytes(12);
    const cipher = createCipheriv('aes-256-gcm', this.key, start);
    const content = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([start, cipher.getAuthTag(), content]).toString('base64');
  }

  open(closed: string): string {
    const bytes = Buffer.from(closed, 'base64');
    const cipher = createDecipheriv('aes-256-gcm', this.key, bytes.subarray(0, 12));
    cipher.setAuthTag(bytes.subarray(12, 28));
    return Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString('utf8');
  }
}
