import { ConnectionLost } from '../connection/server-connection';
import type { Engine } from '../engine';
import { DavConnection, DavLostWay, DavRefusedLogin } from './dav-connection';
import { AllRefused, type DavHome, type DavKind, findHome } from './find-homes';
import { PasswordRule } from './password-rule';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

export interface DavServer {
  readonly connection: DavConnection;
  readonly home: URL;
}

/** The account's calendar server and its address book server: found once, then remembered. */
export class DavServers {
  private readonly connections = new Map<DavKind, DavServer>();
  /** Refused logins: asking on could lock the person out everywhere. */
  private readonly restUntil = new Map<DavKind, number>();

  constructor(private readonly engine: Engine) {}

  /**
   * Null when the account has none, or none that lets us in. `isAskedFor`: somebody waits, so that a
   * missing server is looked for again sooner.
   */
  async server(kind: DavKind, isAskedFor = false): Promise<DavServer | null> {
    if (this.engine.account.isMailOnly) return null;
    const known = this.connections.get(kind);
    if (known) return known;
    if (this.isLockedOut(kind)) return null;
    const home = await this.home(kind, isAskedFor);
    if (!home) return null;
    const { account } = this.engine;
    const login = { username: home.username, password: account.imap.password };
    const connection = new DavConnection(login, new PasswordRule(account, home.namedHosts));
    const server = { connection, home: new URL(home.url) };
    this.connections.set(kind, server);
    return server;
  }

  /** The server has refused the login, and is left alone. */
  isLockedOut(kind: DavKind): boolean {
    return Date.now() < (this.restUntil.get(kind) ?? 0);
  }

  isKnown(kind: DavKind): boolean {
    return Boolean(this.stored(kind)?.home);
  }

  /** The server answered in a way that makes asking on pointless, or it has moved. */
  judge(kind: DavKind, error: unknown): void {
    if (error instanceof DavRefusedLogin || error instanceof AllRefused) {
      this.restUntil.set(kind, Date.now() + DAY);
      this.forgetConnection(kind);
    } else if (error instanceof DavLostWay) {
      this.engine.state.run('DELETE FROM DavHome WHERE kind = ?', kind);
      this.forgetConnection(kind);
    }
  }

  end(): void {
    for (const kind of [...this.connections.keys()]) this.forgetConnection(kind);
  }

  private forgetConnection(kind: DavKind): void {
    this.connections.get(kind)?.connection.end();
    this.connections.delete(kind);
  }

  private async home(kind: DavKind, isAskedFor: boolean): Promise<DavHome | null> {
    const stored = this.stored(kind);
    if (stored?.home) return stored.home;
    if (stored && Date.now() - stored.lookedAt < (isAskedFor ? HOUR : DAY)) return null;
    const home = await this.find(kind);
    this.engine.state.run(
      'INSERT OR REPLACE INTO DavHome (kind, home, lookedAt) VALUES (?, ?, ?)',
      kind,
      home ? JSON.stringify(home) : '',
      Date.now(),
    );
    return home;
  }

  /**
   * Fails when there seems to be none and the network may only have hidden it, as a hotel's does until one has signed
   * in. The mail server, which proves who it is, cannot be reached from there either.
   */
  private async find(kind: DavKind): Promise<DavHome | null> {
    const { account, server } = this.engine;
    const { isUp: wasUp, lossCount } = server;
    const home = await findHome(kind, account);
    if (home) return home;
    if (wasUp) await server.once('news', session => session.proveAlive());
    if (!wasUp || server.lossCount !== lossCount) {
      throw new ConnectionLost('Without a line to the mail server no other can be looked for');
    }
    return null;
  }

  private stored(kind: DavKind): { home: DavHome | null; lookedAt: number } | undefined {
    const row = this.engine.state.get<{ home: string; lookedAt: number }>(
      'SELECT home, lookedAt FROM DavHome WHERE kind = ?',
      kind,
    );
    if (!row) return undefined;
    const home = row.home ? (JSON.parse(row.home) as DavHome) : null;
    // Written into the settings since: that holds from now on.
    const { davUrl } = this.engine.account;
    const isElsewhere = davUrl && (!home || new URL(home.url).host !== new URL(davUrl).host);
    return isElsewhere ? undefined : { home, lookedAt: row.lookedAt };
  }
}
