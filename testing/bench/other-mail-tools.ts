import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { MailServer } from '../mail-server';

const run = promisify(execFile);

/**
 * Two Debian programs that do together what our engine does: one copies a mailbox, the other makes it
 * searchable. What they need on the same machine at the same hour says what is possible.
 */
export class OtherMailTools {
  private constructor(private readonly folder: string) {}

  /** undefined when they are not installed. */
  static async find(server: MailServer, folder: string): Promise<OtherMailTools | undefined> {
    for (const program of ['mbsync', 'mu']) {
      try {
        await run(program, ['--version']);
      } catch {
        console.log(`${program} is not installed: there is nothing to compare with`);
        return undefined;
      }
    }
    await mkdir(join(folder, 'mail'), { recursive: true });
    const [{ email, password }] = server.accounts as [{ email: string; password: string }];
    const { host, port } = server.imap;
    await writeFile(
      join(folder, 'mbsyncrc'),
      `IMAPAccount bench
Host ${host}
Port ${port}
User ${email}
Pass ${password}
SSLType None
AuthMechs LOGIN

IMAPStore far
Account bench

MaildirStore near
Path ${folder}/mail/
Inbox ${folder}/mail/INBOX
SubFolders Verbatim

Channel bench
Far :far:
Near :near:
Patterns *
Create Near
SyncState *
`,
    );
    const tools = new OtherMailTools(folder);
    await tools.mu('init', `--maildir=${folder}/mail`, `--my-address=${email}`);
    return tools;
  }

  /** Copies the mailbox and makes it searchable. */
  async readMailbox(): Promise<void> {
    await run('mbsync', ['--quiet', '--config', join(this.folder, 'mbsyncrc'), '--all']);
    await this.mu('index');
  }

  async search(word: string): Promise<void> {
    await this.mu('find', word);
  }

  private async mu(command: string, ...args: readonly string[]): Promise<void> {
    const all = [command, '--quiet', `--muhome=${this.folder}/mu`, ...args];
    await run('mu', all, { maxBuffer: 1e9 });
  }
}
