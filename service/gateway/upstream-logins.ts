import { restAfterRefusal, restLeft } from '../../app/src/flux/models/login-rest';
import { LoginJudge } from '../../engine/connection/login-judge';
import { refusesCredentials } from '../../engine/error-keys';
import type { Mailbox } from '../mailboxes/mailboxes';
import type { Service } from '../service';
import { BrokenTalk, type LineSocket } from './line-socket';
import { openImap, openSieve, openSmtp, upstreamOf } from './upstream';

/** The mail server has refused the mailbox's password, and is not asked again for a while. */
export class LeftAlone extends BrokenTalk {
  constructor() {
    super('The mail server is left alone after it has refused the login');
  }
}

/**
 * Signs in at the mailboxes' own servers, for all computers that come here. Each of them comes back every few minutes
 * and with each message, and the servers would lock the mailbox after some refusals.
 */
export class UpstreamLogins {
  /** By mailbox and the time of its password, for those refused once: a server may only have a bad moment. */
  private readonly judges = new Map<string, LoginJudge>();
  /** By mailbox: a refused password is tried again for all who wait for that, also when nobody answers. */
  private readonly trials = new Map<string, Promise<unknown>>();

  constructor(private readonly service: Service) {}

  async imap(mailboxId: string): ReturnType<typeof openImap> {
    while (this.trials.has(mailboxId)) await this.trials.get(mailboxId);
    const mailbox = this.service.mailboxes.get(mailboxId)!;
    if (this.isLeftAlone(mailbox)) throw new LeftAlone();
    if (!this.isInDoubt(mailbox)) return this.signIn(mailbox);
    const login = this.signIn(mailbox);
    this.trials.set(mailboxId, login);
    try {
      return await login;
    } finally {
      this.trials.delete(mailboxId);
    }
  }

  /** Where the password is the same for incoming mail, that server's word on it counts for both. */
  async smtp(mailboxId: string): Promise<LineSocket> {
    const login = upstreamOf(this.service, mailboxId, 'smtp');
    const isShared = login.password === upstreamOf(this.service, mailboxId, 'imap').password;
    if (isShared) await this.settleDoubt(mailboxId);
    try {
      return await openSmtp(login);
    } catch (error) {
      if (isShared && refusesCredentials(error)) {
        await this.tryPassword(mailboxId).catch(failure => {
          if (isRefusal(failure)) throw failure;
        });
      }
      throw error;
    }
  }

  async sieve(mailboxId: string): Promise<LineSocket> {
    await this.settleDoubt(mailboxId);
    return openSieve(upstreamOf(this.service, mailboxId, 'imap'));
  }

  private async signIn({ id, changedAt, loginRest }: Mailbox): ReturnType<typeof openImap> {
    const password = passwordOf({ id, changedAt });
    try {
      const signedIn = await openImap(upstreamOf(this.service, id, 'imap'));
      this.judges.delete(password);
      if (loginRest) this.service.mailboxes.noteLogin(id, changedAt, null);
      return signedIn;
    } catch (error) {
      const judge = loginRest
        ? new LoginJudge(true)
        : (this.judges.get(password) ?? new LoginJudge());
      const verdict = judge.failed(error);
      // The mailbox's own engine may not run, or rest for longer than somebody who waits for mail.
      if (verdict === 'refused') {
        this.judges.delete(password);
        this.service.mailboxes.noteLogin(id, changedAt, restAfterRefusal(loginRest));
      } else if (verdict !== 'other') this.judges.set(password, judge);
      throw error;
    }
  }

  private async settleDoubt(mailboxId: string): Promise<void> {
    if (this.isInDoubt(this.service.mailboxes.get(mailboxId)!)) await this.tryPassword(mailboxId);
  }

  private async tryPassword(mailboxId: string): Promise<void> {
    const { upstream } = await this.imap(mailboxId);
    upstream.end('g4 LOGOUT\r\n');
  }

  private isInDoubt(mailbox: Mailbox): boolean {
    return mailbox.loginRest !== undefined || this.judges.has(passwordOf(mailbox));
  }

  private isLeftAlone(mailbox: Mailbox): boolean {
    const { loginRest } = mailbox;
    if (loginRest) return restLeft(loginRest, true) > 0;
    return (this.judges.get(passwordOf(mailbox))?.pause ?? 0) > 0;
  }
}

/** Whether only another password helps. */
export function isRefusal(error: unknown): boolean {
  return error instanceof LeftAlone || refusesCredentials(error);
}

function passwordOf({ id, changedAt }: Pick<Mailbox, 'id' | 'changedAt'>): string {
  return `${id} ${changedAt}`;
}
