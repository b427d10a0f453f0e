import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { ImapFlow } from 'imapflow';
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest';
import { usualFlags } from '../engine/connection/flag-names';
import {
  engineAccount,
  engineProgram,
  removeEngineProgram,
  startEngine,
  type EngineAccount,
  type TestEngine,
} from './engine';
import { startMailServer, type MailServer, type MailServerOptions } from './mail-server';

/** A mail server, a configuration directory and engines for each test of a file. */
export class EngineBed {
  server!: MailServer;
  configDir!: string;
  private readonly engines: TestEngine[] = [];

  constructor(options: MailServerOptions = {}) {
    // Not within the time of the first test: on a busy computer it takes long.
    beforeAll(async () => void (await engineProgram()), 120_000);
    beforeEach(async () => {
      this.server = await startMailServer(options);
      this.configDir = await mkdtemp(join(tmpdir(), 'drovan-'));
    });
    afterEach(async () => {
      await Promise.all(this.engines.splice(0).map(engine => engine.kill('SIGKILL')));
      await this.server.stop();
      await rm(this.configDir, { recursive: true });
    });
    afterAll(removeEngineProgram);
  }

  async start(
    account: EngineAccount = engineAccount(this.server),
    mode: 'sync' | 'test' | 'reset' = 'sync',
    env: Readonly<Record<string, string>> = {},
  ): Promise<TestEngine> {
    const engine = await startEngine({ configDir: this.configDir, account, mode, env });
    this.engines.push(engine);
    return engine;
  }

  /** As the client does with a damaged one. Only while no engine runs. */
  async deleteDatabase(): Promise<void> {
    for (const name of await readdir(this.configDir)) {
      if (name.startsWith('larchfield')) await rm(join(this.configDir, name));
    }
  }

  /** Works on the first account's mail as any other mail program would. */
  async otherProgram<T>(work: (program: ImapFlow) => Promise<T>): Promise<T> {
    const { imap, accounts } = this.server;
    const [{ email: user, password: pass }] = accounts;
    const { host, port } = imap;
    const auth = { user, pass };
    const program = new ImapFlow({ host, port, auth, doSTARTTLS: false, logger: false });
    await program.connect();
    try {
      return await work(program);
    } finally {
      await program.logout();
    }
  }

  /** Says what the first account may do in a folder. Only where the server `hasFolderRights`. */
  giveRights(folder: string, rights: string): Promise<void> {
    type RawProgram = { exec(name: string, values: object[]): Promise<{ next(): void }> };
    const [{ email }] = this.server.accounts;
    const values = [folder, email, rights].map(value => ({ type: 'ATOM', value }));
    return this.otherProgram(async program => {
      (await (program as unknown as RawProgram).exec('SETACL', values)).next();
    });
  }

  /** Subjects and flags of what lies in a folder on the server. */
  onServer(folder: string): Promise<{ subject: string; flags: string[] }[]> {
    return this.otherProgram(async program => {
      await program.mailboxOpen(folder);
      const messages = await program.fetchAll('1:*', { envelope: true, flags: true });
      return messages.map(({ envelope, flags }) => ({
        subject: envelope?.subject ?? '',
        flags: [...usualFlags(flags)].filter(flag => flag !== '\\Recent').sort(),
      }));
    });
  }

  /** The objects of a class as the client's windows would read them now. */
  stored<T>(table: string): T[] {
    const database = new Sqlite(join(this.configDir, 'larchfield.db'), { readonly: true });
    try {
      const rows = database.prepare(`SELECT data FROM ${table}`).all() as { data: string }[];
      return rows.map(({ data }) => JSON.parse(data) as T);
    } finally {
      database.close();
    }
  }
}

let minutes = 0;

/** A small message from Ben to Ann. Each is a minute younger than the one before. */
export function letter(
  subject: string,
  { headers = [], text = 'Hello Ann' }: { headers?: readonly string[]; text?: string } = {},
): string {
  const date = new Date(Date.UTC(2026, 0, 5) + 60_000 * minutes++);
  const own = (name: string) => headers.some(header => header.startsWith(`${name}:`));
  return [
    ...(own('From') ? [] : ['From: Ben <ben@example.org>']),
    ...(own('To') ? [] : ['To: Ann <ann@example.org>']),
    ...(own('Message-ID') ? [] : [`Message-ID: <letter-${minutes}@example.org>`]),
    `Subject: ${subject}`,
    ...(own('Date') ? [] : [`Date: ${date.toUTCString().replace('GMT', '+0000')}`]),
    ...headers,
    '',
    text,
    '',
  ].join('\r\n');
}

/** A letter with a text file, and with its name as subject. */
export function letterWithFile(name: string, content: string): string {
  const parts = [
    `--b\r\n\r\nSee below`,
    `--b\r\nContent-Disposition: attachment; filename=${name}`,
  ];
  return letter(name, {
    headers: ['MIME-Version: 1.0', 'Content-Type: multipart/mixed; boundary=b'],
    text: [...parts, '', content, '--b--'].join('\r\n'),
  });
}
