import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readFile, writeFile } from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import { dovecotConfig, imapPort, type ImapOptions, type Place } from './dovecot-config';
import { giveTo } from './server-user';

/**
 * `read` returns when our end of the pipe closes, also when this process was killed: so neither the
 * server nor its files outlive it. The word "restart" keeps the files.
 */
const runUntilTheEnd = `
dovecot -F -c "$1/dovecot.conf" &
read -r reason
# All its processes at once; by itself Dovecot takes a second to end them.
trap '' TERM
kill 0
wait $!
[ "$reason" = restart ] || rm -rf "$1" || { sleep 0.2; rm -rf "$1"; }
`;

/** The Dovecot of one test server. */
export class Dovecot {
  private watcher: ChildProcess | undefined;

  constructor(private readonly place: Place) {}

  async start(options: ImapOptions): Promise<void> {
    const { folder, user } = this.place;
    const configFile = join(folder, 'dovecot.conf');
    await writeFile(configFile, dovecotConfig(this.place, options));
    giveTo(user, configFile);
    this.watcher = spawn('/bin/sh', ['-c', runUntilTheEnd, 'sh', folder], {
      ...user.ids,
      cwd: folder,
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

  private async untilItAnswers(watcher: ChildProcess): Promise<void> {
    let complaints = '';
    watcher.stderr!.on('data', text => (complaints += text));
    const deadline = Date.now() + 10_000;
    while (!(await answers(this.place.host, imapPort))) {
      if (complaints || Date.now() > deadline) {
        const log = await readFile(join(this.place.folder, 'log'), 'utf8').catch(() => '');
        await this.stop();
        throw new Error(`The test mail server did not start.\n${complaints}${log}`);
      }
      await new Promise(resolve => setTimeout(resolve, 10));
    }
  }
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
