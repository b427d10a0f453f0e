/*
 * Logs in twice to a local mail server and lets one login rename the folder that the other has
 * open. The flag command that follows has to be refused, and the work queued behind it has to find
 * its session closed. Both logins and the server are released even when an expectation fails.
 */
import { expect, it } from 'vitest';
import { startMailServer } from '../../testing/mail-server';
import type { EngineLog } from '../log';
import { ImapSession } from './imap-session';
import { ServerRefusal } from './server-refusal';

it('counts as closed once the server hangs up because the open folder has got another name', async () => {
  const server = await startMailServer();
  const [{ email: username, password }] = server.accounts;
  const { host, port } = server.imap;
  const log = { write: () => undefined } as unknown as EngineLog;
  const logIn = () =>
    ImapSession.open(
      { host, port, username, password, security: 'none', allowsUnprovenCertificate: false },
      { log, name: 'test', verbose: false },
    );
  const [session, otherProgram] = [await logIn(), await logIn()];
  try {
    await otherProgram.createFolder('Projects');
    await otherProgram.append('Projects', Buffer.from('Subject: Plan\r\n\r\n'), []);
    // Not awaited yet, so that the next piece of work is already queued on the same session when
    // the refusal comes.
    const star = session.inFolder('Projects', async open => {
      await otherProgram.renameFolder('Projects', 'Work');
      await open.addFlags([1], ['\\Flagged']);
    });
    // Whoever comes next does the work again on another connection, unless this one still counts as open.
    const wasOpen = session
      .inFolder('Projects', open => open.flags([1]))
      .then(
        () => 'and answers',
        () => session.isOpen,
      );
    await expect(star).rejects.toBeInstanceOf(ServerRefusal);
    expect(await wasOpen).toBe(false);
  } finally {
    session.close();
    otherProgram.close();
    await server.stop();
  }
}, 20_000);
