import { spawn, type ChildProcess } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { dirname, join } from 'node:path';
import {
  allMailFile,
  dovecotConfig,
  dovecotEnvironment,
  imapPort,
  type ImapOptions,
} from './dovecot-config';
import { giveTo, type ServerUser } from './server-user';
import type { SmtpService } from './smtp';

/**
 * `read` returns when our end of the pipe closes, also when this process was killed: so neither the
 * server nor its files outlive it. The word "restart" keeps the files.
 */
const runUntilTheEnd = `
dovecot -F -c "$1/dovecot.conf" &
read -r reason
# Asked politely, it would take up to a second to end its own processes.
kill -KILL $!
trap '' TERM
kill 0
wait $!
[ "$reason" = restart ] || rm -rf "$1" || { sleep 0.2; rm -rf "$1"; }
`;

/** The Dovecot of one test server. */
export class Dovecot {
  /** Each start takes another: the former server may still be letting go of its own. */
  host = '';
  private watcher: ChildProcess | undefined;

  constructor(
    private readonly folder: string,
    private readonly user: ServerUser,
    private readonly smtp: Pick<SmtpService, 'forwardAddress'>,
  ) {}

  async start(options: ImapOptions): Promise<void> {
    const { folder, user } = this;
    this.host = freeAddress();
    const configFile = join(folder, 'dovecot.conf');
    const place = {
      folder,
      host: this.host,
      user,
      forwardTo: this.smtp.forwardAddress,
    };
    await writeFile(configFile, dovecotConfig(place, options));
    giveTo(user, configFile);
    if (options.allMail) {
      const file = join(folder, allMailFile);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, '*\n  all\n');
    }
    this.watcher = spawn('/bin/sh', ['-c', runUntilTheEnd, 'sh', folder], {
      ...user.ids,
      cwd: folder,
      env: dovecotEnvironment,
      // Its own process group: Ctrl+C in a terminal must not end the shell before it has tidied up.
      detached: true,
      stdio: ['pipe', 'ignore', 'pipe'],
    });
    await this.untilItAnswers(this.watcher);
  }

  /** Ends the server; its files stay only for a restart. */
  async stop(reason: 'restart' | 'end' = 'end'): Promise<void> {
    const { watcher } = this;
    if (!watcher || watcher.exitCode !== null) return;
    const ended = once(watcher, 'exit');
    watcher.stdin!.end(`${reason}\n`);
    await ended;
  }

  /** Takes a message in as one that comes from outside: the filters of its recipient sort it. */
  async receive(email: string, message: string | Uint8Array): Promise<void> {
    const { folder, user } = this;
    const agent = spawn(
      '/usr/lib/dovecot/dovecot-lda',
      ['-c', join(folder, 'dovecot.conf'), '-d', email],
      { ...user.ids, cwd: folder, stdio: ['pipe', 'ignore', 'inherit'] },
    );
    agent.stdin.end(message);
    const [status] = await once(agent, 'exit');
    if (status === 0) return;
    const log = await readFile(join(folder, 'log'), 'utf8');
    throw new Error(`The test mail server did not take a message in.\n${log}`);
  }

  private async untilItAnswers(watcher: ChildProcess): Promise<void> {
    let complaints = '';
    watcher.stderr!.on('data', text => (complaints += text));
    const deadline = Date.now() + 10_000;
    while (!(await answers(this.host, imapPort))) {
      if (complaints || Date.now() > deadline) {
        const log = await readFile(join(this.folder, 'log'), 'utf8').catch(() => '');
        await this.stop();
        throw new Error(`The test mail server did not start.\n${complaints}${log}`);
      }
      await new Promise(resolve => setTimeout(resolve, 10));
    }
  }
}

/** Any 127.x.y.z is this machine, so a random one has all its ports free. */
export function freeAddress(): string {
  return `127.${randomInt(1, 255)}.${randomInt(256)}.${randomInt(1, 255)}`;
}

/** Whether a mail server greets there. */
function answers(host: string, port: number): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(port, host);
    socket.once('data', () => resolve(true));
    socket.once('error', () => {});
    socket.once('close', () => resolve(false));
    socket.once('data', () => socket.destroy());
  });
}
