/*
 * Runs mail sending through a bridge in the test's process and an engine program in a process of
 * its own, and kills that engine at random moments. A start script writes the engine's process id
 * to a file, from which the killer reads it. At the end, each subject that was queued has to turn
 * up exactly once, on the mail server or among the drafts. The page has to be open before the
 * bridge is imported and built.
 */
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { clientDraft, person } from '../../../testing/client-draft';
import { engineAccount, engineProgram, removeEngineProgram } from '../../../testing/engine';
import { startMailServer, type MailServer } from '../../../testing/mail-server';
import { PageInProcess, removePagePrograms } from '../../../testing/page-in-process';
import { DatabaseObjectRegistry } from '../registries/database-object-registry';
import { Message } from './models/message';
import { Task } from './tasks/task';

/** Few, for every day. A hundred also hit the rarer moments. */
const ROUNDS = Number(process.env['CRASH_ROUNDS'] ?? 5);
const accountId = 'annexampleorg';

class SendDraftTask extends Task {}

let server: MailServer;
let page: PageInProcess;
let programs: string;
let bridge: InstanceType<typeof import('./drovan-bridge').DrovanBridge>;
/**
 * Milliseconds added to what `performance.now()` returns, raised after each kill.
 */
let clockIsAhead = 0;

/** The main window with the real engine on a real server, which keeps copies of what it sends. */
beforeAll(async () => {
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue();
  // Bound before the spy replaces it; otherwise the replacement would call itself without end.
  const now = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => now() + clockIsAhead);
  server = await startMailServer({ sentCopiesIn: 'Sent' });
  programs = await mkdtemp(join(tmpdir(), 'quenby-programs-'));
  // The shell writes down its own process id, and `exec` then puts the engine in its place under
  // the same id. Without `exec` the kill would hit only the shell.
  const start = `#!/bin/sh\necho $$ > ${programs}/pid\nexec ${await engineProgram()} "$@"\n`;
  await writeFile(join(programs, 'drovan'), start);
  await chmod(join(programs, 'drovan'), 0o700);
  const { settings, ...account } = engineAccount(server);
  // The passwords are taken out of the settings and handed over as secrets instead.
  const { imap_password, smtp_password, todo_sync, ...others } = settings;
  page = await PageInProcess.open({
    settings: { accounts: [{ ...account, settings: others }], accountsVersion: 1 },
    secrets: { 'ann@example.org-imap': imap_password, 'ann@example.org-smtp': smtp_password },
    engineFolder: programs,
  });
  DatabaseObjectRegistry.register('SendDraftTask', () => SendDraftTask);
  const { DrovanBridge } = await import('./drovan-bridge');
  bridge = new DrovanBridge();
  Object.assign(AppEnv, { drovanBridge: bridge });
});
afterAll(async () => {
  await page.close();
  await server.stop();
  await rm(programs, { recursive: true });
  await Promise.all([removePagePrograms(), removeEngineProgram()]);
  vi.restoreAllMocks();
});

it(
  'does each thing once that the person asks for, whenever the engine is killed',
  async () => {
    const subjects: string[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // Queueing six messages takes up to about 6 × 300 = 1800 ms of pauses, so a kill within 2500
      // ms can come before, between or after them.
      const kill = pause(Math.random() * 2500).then(async () => {
        // On a busy machine the first one has not begun yet, nor the next one after it.
        const killEngine = async () =>
          process.kill(Number(await readFile(join(programs, 'pid'), 'utf8')), 'SIGKILL');
        // Tries again while the file is missing or the id in it belongs to no running process,
        // since both throw.
        await vi.waitFor(killEngine, 20_000);
        // Otherwise the account would count as broken after a few of them.
        clockIsAhead += 6 * 60_000;
      });
      for (let i = 0; i < 6; i++) {
        const subject = `Message ${round}.${i}`;
        const draft = clientDraft(accountId, { subject, to: [person('Ben')] });
        const task = { id: `local-${subject}`, aid: accountId, draft, __cls: 'SendDraftTask' };
        bridge.sendMessageToAccount(accountId, { type: 'queue-task', task });
        subjects.push(subject);
        await pause(Math.random() * 300);
      }
      await kill;
    }

    const { DatabaseStore } = await import('./stores/database-store');
    const places = async () => {
      const sent = server.received.map(
        ({ message }) => /^Subject: (.*)\r$/m.exec(message.toString())![1]!,
      );
      // What was cut off before it had left is for the person to send again.
      const drafts = await DatabaseStore.findAll(Message, { draft: true });
      // Duplicates stay in the sorted list, so a message sent twice fails the comparison just as a
      // lost one does.
      return [...sent, ...drafts.map(({ subject }) => subject)].sort();
    };
    await expect.poll(places, { timeout: 30_000, interval: 500 }).toEqual([...subjects].sort());
  },
  60_000 + ROUNDS * 10_000,
);
