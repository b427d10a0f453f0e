import { SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { keepsNoFilters } from '../../app/src/sieve/no-filter-server';
import type { Service } from '../service';
import { replaceRules } from './end-rules';
import { filterLogin } from './filter-login';
import { inTurn } from './filter-turns';

export const rulesToEndTables = [
  `CREATE TABLE IF NOT EXISTS RulesToEnd (
    mailboxId TEXT PRIMARY KEY REFERENCES Mailbox (id) ON DELETE CASCADE,
    since INTEGER NOT NULL
  )`,
];

const BETWEEN_LOOKS = 10_000;
/** By then the gateway has ended the connections of whoever has no right any more. */
const AFTER_OPEN_CONNECTIONS = 15_000;
const LONGEST_TRY = 24 * 3_600_000;

/**
 * Mailboxes that somebody has just lost. Their rules have ended, but a request or a connection from before can
 * have brought them back, and the mail server may have been out of reach.
 */
export class RulesToEnd {
  private timer: NodeJS.Timeout | undefined;
  /** By those who have a right to the mailbox. */
  private readonly published = new Map<string, { readonly script: string; readonly at: number }>();

  constructor(private readonly service: Service) {}

  /** Also when this process is a command beside the service. */
  lookAgainAt(mailboxId: string): void {
    this.service.database.run(
      'INSERT OR REPLACE INTO RulesToEnd VALUES (?, ?)',
      mailboxId,
      Date.now(),
    );
  }

  notePublished(mailboxId: string, script: string): void {
    this.published.set(mailboxId, { script, at: Date.now() });
  }

  start(): void {
    this.timer = setInterval(() => void this.look(), BETWEEN_LOOKS);
  }

  end(): void {
    clearInterval(this.timer);
  }

  private async look(): Promise<void> {
    const { database } = this.service;
    const due = database.all<{ mailboxId: string; since: number }>(
      'SELECT * FROM RulesToEnd WHERE since < ?',
      Date.now() - AFTER_OPEN_CONNECTIONS,
    );
    for (const { mailboxId, since } of due) {
      if (!(await this.isOver(mailboxId, since)) && since > Date.now() - LONGEST_TRY) continue;
      database.run('DELETE FROM RulesToEnd WHERE mailboxId = ? AND since = ?', mailboxId, since);
    }
  }

  private async isOver(mailboxId: string, since: number): Promise<boolean> {
    try {
      await inTurn(mailboxId, () => {
        const later = this.published.get(mailboxId);
        const script = later && later.at > since ? later.script : SCRIPT_WITHOUT_RULES;
        return replaceRules(filterLogin(this.service, mailboxId), script);
      });
      return true;
    } catch (error) {
      return keepsNoFilters((error as Error).message);
    }
  }
}
