/** A mailbox as the sync engine has read it from its server, in pages that nobody signs in to. */
import type { BrowserDatabase } from '../../src/services/browser-database';
import { out, type Verdict } from './verdict';
import { listedThreads, quoted } from './workspace';

/** Whoever serves the mail to these pages puts the id on everything in it. */
export const REAL_ACCOUNT = {
  id: 'acct-websync',
  emailAddress: 'websync@kestova.example',
  name: 'Websync Test',
};

const KNOWN_SUBJECTS = [
  'Welcome to Quenby',
  'Your invoice for August',
  'Re: project kickoff notes',
];

export async function countMail(webDb: BrowserDatabase) {
  const [row] = await webDb.all(
    'SELECT (SELECT COUNT(*) FROM Folder) AS folders, (SELECT COUNT(*) FROM Message) AS messages',
  );
  return { folders: Number(row!['folders']), msgs: Number(row!['messages']) };
}

/** Fails unless the inbox shows the mail that lies in the mailbox. */
export function judgeInbox(
  { count: loaded, subjects }: Awaited<ReturnType<typeof listedThreads>>,
  { folders, msgs }: Awaited<ReturnType<typeof countMail>>,
  perspectiveName: string,
): Verdict {
  out(`Inbox "${perspectiveName}" loaded ${loaded} REAL threads from the mailbox`);
  out(`subjects: ${quoted(subjects)}`);
  if (loaded < 3) {
    throw new Error(
      `real Inbox did not populate (loaded ${loaded}, folders ${folders}, msgs ${msgs})`,
    );
  }
  if (!subjects.some(subject => KNOWN_SUBJECTS.includes(subject))) {
    throw new Error(`expected real subjects not found (got: ${subjects.join(' | ')})`);
  }
  return {
    status: `PASS — real mailbox → real engine → browser: ${loaded} real Inbox threads`,
    result: { loaded, folders, msgs },
  };
}
