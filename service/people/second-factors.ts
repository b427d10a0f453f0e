import { Secret, TOTP } from 'otpauth';
import type { SecretBox } from '../secrets';
import type { ServiceDatabase } from '../service-database';
import { WrongPasswords } from './wrong-passwords';

export const secondFactorTables = [
  /** `lastStep`: the half minute whose code was used last. */
  `CREATE TABLE IF NOT EXISTS SecondFactor (
    personId TEXT PRIMARY KEY REFERENCES Person ON DELETE CASCADE,
    secret TEXT NOT NULL,
    lastStep INTEGER NOT NULL
  ) WITHOUT ROWID`,
];

/** Which a program for one-time codes shares with the service. */
export function newFactorSecret(): string {
  return new Secret({ size: 20 }).base32;
}

/** By which such a program takes the secret over. */
export function factorAddress(emailAddress: string, secret: string): string {
  return codesOf(secret, emailAddress).toString();
}

/** One-time codes, which some people need beside their password. */
export class SecondFactors {
  /** Whoever tries codes knows the password: wherever they come from, they count together. */
  private readonly wrong = new WrongPasswords(10, 15);

  constructor(
    private readonly database: ServiceDatabase,
    private readonly secrets: SecretBox,
  ) {}

  has(personId: string): boolean {
    return this.rowOf(personId) !== undefined;
  }

  /** False when the code shows that the person's program does not have the secret. */
  add(personId: string, secret: string, code: string): boolean {
    const step = /^[A-Z2-7]{32}$/.test(secret) ? stepOf(secret, code) : undefined;
    if (step === undefined) return false;
    this.database.run(
      'INSERT OR REPLACE INTO SecondFactor (personId, secret, lastStep) VALUES (?, ?, ?)',
      personId,
      this.secrets.close(secret),
      step,
    );
    return true;
  }

  /** Each code is good once: somebody may have looked over the person's shoulder. */
  accepts(personId: string, code: string): boolean {
    const row = this.rowOf(personId);
    if (!row || this.wrong.areTooMany(personId)) return false;
    const step = stepOf(this.secrets.open(row.secret), code);
    if (step === undefined || step <= row.lastStep) {
      this.wrong.note(personId);
      return false;
    }
    this.wrong.forget(personId);
    this.database.run('UPDATE SecondFactor SET lastStep = ? WHERE personId = ?', step, personId);
    return true;
  }

  remove(personId: string): void {
    this.database.run('DELETE FROM SecondFactor WHERE personId = ?', personId);
  }

  private rowOf(personId: string) {
    return this.database.get<{ secret: string; lastStep: number }>(
      'SELECT secret, lastStep FROM SecondFactor WHERE personId = ?',
      personId,
    );
  }
}

const codesOf = (secret: string, label = '') =>
  new TOTP({ issuer: 'Quenby', label, secret: Secret.fromBase32(secret) });

/** The half minute to which the code belongs. Clocks may differ by one. */
function stepOf(secret: string, code: string): number | undefined {
  const codes = codesOf(secret);
  const step = codes.counter();
  const distance = codes.validate({ token: code.replace(/\s/g, ''), window: 1 });
  return distance === null ? undefined : step + distance;
}
