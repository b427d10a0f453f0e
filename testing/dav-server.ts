import type { ChildProcess } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { findFreePort } from './free-port';
import { defaultAccounts, type TestAccount } from './mail-server/account';
import { spawnTied, stopProcess } from './tied-process';

/** Calendars and address books of a person, by the names of their folders on the server. */
export interface DavCollection {
  readonly kind: 'calendar' | 'tasks' | 'contacts';
  readonly name: string;
  /** Such as "#2f7fd1". */
  readonly color?: string;
  /** Texts by the names of their files, such as "lunch.ics". */
  readonly objects?: Readonly<Record<string, string>>;
}

/** Debian's Radicale, with the same accounts as the mail server. */
export class DavServer {
  url = '';
  private process: ChildProcess | undefined;

  private constructor(
    private readonly folder: string,
    private readonly port: number,
    private readonly accounts: readonly TestAccount[],
  ) {
    this.url = `http://127.0.0.1:${port}/`;
  }

  static async start(accounts: readonly TestAccount[] = defaultAccounts): Promise<DavServer> {
    const folder = await mkdtemp(join(tmpdir(), 'quenby-dav-'));
    const server = new DavServer(folder, await findFreePort(), accounts);
    await server.setPasswords(({ password }) => password);
    await server.resume();
    return server;
  }

  /** From now on nobody is let in with another. */
  async setPasswords(of: (account: TestAccount) => string): Promise<void> {
    const users = this.accounts.map(account => `${account.email}:${of(account)}\n`);
    await writeFile(join(this.folder, 'users'), users.join(''));
  }

  /** Begins to answer, again after `pause`. */
  async resume(): Promise<void> {
    const { folder, port } = this;
    const config = join(folder, 'config');
    await writeFile(
      config,
      `[server]
hosts = 127.0.0.1:${port}
timeout = 120
[auth]
type = htpasswd
htpasswd_filename = ${folder}/users
htpasswd_encryption = plain
delay = 0
[storage]
filesystem_folder = ${folder}/data
[logging]
level = critical
`,
    );
    this.process = spawnTied('radicale', ['--config', config], { stdio: 'ignore' });
    while (!(await fetch(this.url, { redirect: 'manual' }).catch(() => null))) {
      if (this.process.exitCode !== null) throw new Error('Radicale did not start');
      await new Promise(resolve => setTimeout(resolve, 50));
    }
  }

  /** Nobody answers until `resume`; nothing is lost. */
  async pause(): Promise<void> {
    if (this.process) await stopProcess(this.process);
  }

  async stop(): Promise<void> {
    await this.pause();
    await rm(this.folder, { recursive: true, force: true });
  }

  /** Lays a collection with its objects into the server's own storage: thousands take no time. */
  async give(email: string, path: string, collection: DavCollection): Promise<void> {
    const folder = join(this.folder, 'data/collection-root', email, path);
    await mkdir(folder, { recursive: true });
    const { kind, name, color, objects = {} } = collection;
    const props =
      kind === 'contacts'
        ? { tag: 'VADDRESSBOOK', 'D:displayname': name }
        : {
            tag: 'VCALENDAR',
            'D:displayname': name,
            'C:supported-calendar-component-set': kind === 'tasks' ? 'VTODO' : 'VEVENT',
            'ICAL:calendar-color': color,
          };
    await writeFile(join(folder, '.Radicale.props'), JSON.stringify(props));
    for (const [file, text] of Object.entries(objects)) await writeFile(join(folder, file), text);
  }

  /** Asks as any other program would. */
  async request(method: string, path: string, body?: string, email = this.accounts[0]!.email) {
    const { password } = this.accounts.find(account => account.email === email)!;
    const response = await fetch(new URL(path, this.url), {
      method,
      body,
      headers: { Authorization: `Basic ${Buffer.from(`${email}:${password}`).toString('base64')}` },
    });
    return { status: response.status, text: await response.text() };
  }
}
