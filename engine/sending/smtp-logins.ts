import { restAfterRefusal, restLeft, type LoginRest } from '../../app/src/flux/models/login-rest';
import type { Engine } from '../engine';
import { errorKeyOf, isRefusedBehindService } from '../error-keys';
import { isSentByRule } from '../message';
import { unlessAborted } from '../unless-aborted';
import type { Outgoing } from './dispatch';
import { SmtpSession } from './smtp-session';
import { failureOf, NotNow } from './tries';

/** In milliseconds. Who has waited for longer, for another reason, need not hear at once of a moment that was bad. */
const AT_ONCE = 30_000;

interface Refusal {
  readonly error: unknown;
  /** By the clock that nobody can set. */
  readonly time: number;
  /** The position of the last task that was there by then. */
  readonly lastTask: number;
  readonly rest: LoginRest;
}

/**
 * Signs in at the server for outgoing mail. Each login that it refuses counts, and after some of them servers lock
 * people out, of their incoming mail as well.
 */
export class SmtpLogins {
  private refusal: Refusal | undefined;

  constructor(private readonly engine: Pick<Engine, 'account' | 'log' | 'server' | 'state'>) {}

  async open(outgoing: Outgoing, callOff: AbortSignal): Promise<SmtpSession> {
    const { account, log, server } = this.engine;
    // The server for incoming mail may have refused that password a moment ago.
    if (this.isPasswordShared && server.isLoginInDoubt) await this.untilLetIn(callOff);
    if (this.refusal && this.concerns(this.refusal, outgoing))
      throw this.failureAfter(this.refusal, outgoing);
    try {
      const session = await SmtpSession.open(account.smtp, log);
      this.refusal = undefined;
      return session;
    } catch (error) {
      if (isRefusedLogin(error)) this.note(error);
      if (this.isPasswordShared && mayBeWrongEverywhere(error)) await this.signInAnew(callOff);
      throw error;
    }
  }

  private get isPasswordShared(): boolean {
    const { imap, smtp } = this.engine.account;
    return smtp.username !== '' && smtp.password === imap.password;
  }

  /**
   * What waited with the refused message has had its try by that. A message that the person sends later gets one of
   * its own, but not one that a mail rule forwards: there may be hundreds of these.
   */
  private concerns({ lastTask, rest }: Refusal, { taskId, draft }: Outgoing): boolean {
    if (restLeft(rest, false) === 0) return false;
    if (isSentByRule(draft)) return true;
    const sql = 'SELECT 1 FROM StoredTask WHERE id = ? AND position <= ?';
    return this.engine.state.get(sql, taskId, lastTask) !== undefined;
  }

  /** A bad moment of the server must not end what nobody is waiting for. */
  private failureAfter({ error, time }: Refusal, { draft }: Outgoing): unknown {
    if (!isSentByRule(draft) && performance.now() - time < AT_ONCE) return error;
    return new NotNow('ErrorAuthentication', 'The server has refused a login', { cause: error });
  }

  private note(error: unknown): void {
    const sql = 'SELECT MAX(position) AS lastTask FROM StoredTask';
    const { lastTask } = this.engine.state.get<{ lastTask: number }>(sql)!;
    const rest = restAfterRefusal(this.refusal?.rest);
    this.refusal = { error, time: performance.now(), lastTask, rest };
  }

  /**
   * The password may have been changed since the connection for incoming mail was made. If it is refused there
   * too, this engine ends: the client asks the person for the new one, and the next engine sends the message.
   */
  private async signInAnew(callOff: AbortSignal): Promise<void> {
    const close = this.engine.server.once('task', async session => session.close());
    await unlessAborted(
      close.catch(() => undefined),
      callOff,
    );
    await this.untilLetIn(callOff).catch(() => callOff.throwIfAborted());
  }

  private untilLetIn(callOff: AbortSignal): Promise<void> {
    const signIn = this.engine.server.use('task', session => session.proveAlive());
    return unlessAborted(signIn, callOff);
  }
}

/** Not merely for the moment. */
function isRefusedLogin(error: unknown): boolean {
  return (error as { code?: string }).code === 'EAUTH' && failureOf(error) === 'final';
}

/** Some servers want a password of its own for outgoing mail, and say so. */
function mayBeWrongEverywhere(error: unknown): boolean {
  return errorKeyOf(error, 'smtp') === 'ErrorAuthentication' || isRefusedBehindService(error);
}
