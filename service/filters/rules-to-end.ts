import { fetchScripts } from '../../app/src/browser/managesieve/operations';
import { keepsNoFilters } from '../../app/src/sieve/no-filter-server';
import type { Mailbox } from '../mailboxes/mailboxes';
import type { Service } from '../service';
import { leaveRulesOfOthers, replaceRules } from './end-rules';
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
const FIRST_PAUSE = 60_000;
const REFUSED = 'Server refused: NO';

interface PublishedScript {
  readonly script: string;
  /** When whoever has published it had a right to the mailbox. */
  readonly at: number;
}

/**
 * Mailboxes that somebody has just lost. Their rules have ended, but a request or a connection from before can
 * have brought them back, and the mail server may have been out of reach. After that look the rules of those who
 * stay run again.
 */
export class RulesToEnd {
  private timer: NodeJS.Timeout | undefined;
  private readonly published = new Map<string, PublishedScript>();

  /** While the mail server is out of reach. */
  private readonly pauses = new Map<string, { readonly until: number; readonly pause: number }>();

  /**
   * When the mailboxes got the passwords that their servers refuse. Many change a password when somebody leaves, and
   * tell it to this service later: until then their rules go on.
   */
  private readonly refusedSince = new Map<string, number>();

  constructor(private readonly service: Service) {}

  /** Also when this process is a command beside the service. */
  lookAgainAt(mailboxId: string): void {
    this.service.database.run(
      'INSERT OR REPLACE INTO RulesToEnd (mailboxId, since) VALUES (?, ?)',
      mailboxId,
      Date.now(),
    );
  }

  notePublished(mailboxId: string, script: PublishedScript): void {
    this.published.set(mailboxId, script);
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
      const { until = 0, pause = FIRST_PAUSE } = this.pauses.get(mailboxId) ?? {};
      const mailbox = this.service.mailboxes.get(mailboxId);
      if (until > Date.now() || !mailbox || this.isRefused(mailbox)) continue;
      const isOver = await this.isOver(mailbox, since);
      if (this.isRefused(mailbox)) continue;
      this.pauses.set(mailboxId, { until: Date.now() + pause, pause: pause * 2 });
      if (!isOver && since > Date.now() - LONGEST_TRY) continue;
      this.pauses.delete(mailboxId);
      database.run('DELETE FROM RulesToEnd WHERE mailboxId = ? AND since = ?', mailboxId, since);
    }
  }

  /** It would be refused again, and in the end the server would lock the mailbox. */
  private isRefused({ id, changedAt, loginRest }: Mailbox): boolean {
    return loginRest !== undefined || this.refusedSince.get(id) === changedAt;
  }

  private async isOver({ id: mailboxId, changedAt }: Mailbox, since: number): Promise<boolean> {
    const { service } = this;
    const login = filterLogin(service, mailboxId);
    try {
      await fetchScripts(login);
    } catch (error) {
      const { message } = error as Error;
      if (message.includes(REFUSED)) this.refusedSince.set(mailboxId, changedAt);
      return keepsNoFilters(message);
    }
    try {
      await inTurn(mailboxId, async () => {
        const later = this.published.get(mailboxId);
        if (later && later.at > since) return replaceRules(login, () => later.script);
        return leaveRulesOfOthers(service, mailboxId, login);
      });
      return true;
    } catch (error) {
      // It would refuse the same rules again.
      return (error as Error).message.includes(REFUSED);
    }
  }
}
