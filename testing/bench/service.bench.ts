/**
 * How much memory the hosted service needs for a mailbox: while its engine runs, and while nobody has
 * asked for it.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startMailServer } from '../mail-server';
import { fillMailbox } from '../mailbox/mailbox';
import { buildServicePrograms, findServicePort, ServiceProgram } from '../service-program';
import { median, print } from './figures';

const MAILBOXES = 24;
const MESSAGES = 1000;
/**
 * A fixed pause before the memory is read, the same for one mailbox as for all, so that the two
 * figures can be compared.
 */
const UNTIL_ALL_IS_READ = 40_000;

const accounts = Array.from({ length: MAILBOXES }, (_, index) => ({
  email: `person${index}@example.org`,
  password: 'a long password',
}));
const server = await startMailServer({ accounts });
for (const [seed, { email }] of accounts.entries()) {
  fillMailbox(server.mailbox(email), { email, messages: MESSAGES, seed });
}
const program = await buildServicePrograms();
const dataFolder = await mkdtemp(join(tmpdir(), 'quenby-bench-'));
const service = new ServiceProgram({
  program: program.path,
  dataFolder,
  port: await findServicePort(),
});
const [owner] = accounts;
await service.addPerson(owner!, 'Person');

await service.addMailbox(server, owner!, owner!.email);
/**
 * Taken with a single mailbox, as the base that is subtracted below. The first account is
 * therefore left out of the loop that adds the others.
 */
const withOne = (await measure()).service;
for (const account of accounts.slice(1)) await service.addMailbox(server, account, owner!.email);
const { service: withAll, engines } = await measure();
print(`service: a mailbox with ${MESSAGES} messages in use`, { megabytes: median(engines) });
// What the service's own process gained, spread over the 23 mailboxes added since: from 100 to 192
// megabytes would be 4 for each. The engines are processes of their own and not part of it.
print('service: a mailbox at rest', { megabytes: (withAll - withOne) / (MAILBOXES - 1) });

await server.stop();
await rm(dataFolder, { recursive: true });
await program.remove();

/** In megabytes. */
async function measure(): Promise<{ service: number; engines: number[] }> {
  await service.start();
  await new Promise(resolve => setTimeout(resolve, UNTIL_ALL_IS_READ));
  // Finds direct children only, and each counts as an engine. pgrep fails when there are none,
  // which ends the run instead of giving an empty figure.
  const children = execFileSync('pgrep', ['-P', `${service.pid}`], { encoding: 'utf8' });
  const figures = {
    service: megabytesOf(service.pid),
    engines: children.trim().split('\n').map(Number).map(megabytesOf),
  };
  await service.stop();
  return figures;
}

/** What would be free without the process: shared parts count only in part. */
function megabytesOf(pid: number): number {
  // The colon right after Pss keeps out lines such as Pss_Anon. The kernel counts in kilobytes:
  // 51200 gives 50.
  const [, kilobytes] = /^Pss: +(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))!;
  return Number(kilobytes) / 1024;
}
