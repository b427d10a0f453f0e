/** Runs the mail service for browsers, after installing and building what that takes. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isBuildDue } from './new-sources.mjs';
import { installNpmPackages } from './npm-packages.mjs';
import { dist, giveUp, root, run } from './project.mjs';
import { needs } from './system-packages.mjs';

export async function runService(args) {
  await installNpmPackages(needs.service);
  const program = join(dist, 'service', 'main.js');
  // Commands work beside the running service, whose program must stay the one it was started from.
  const isCommand = args.some(arg => arg === 'person' || arg === 'mailbox');
  if (!existsSync(program) || (!isCommand && isBuildDue())) {
    // By a process of its own: what it takes up would stay for as long as the service runs.
    const status = await run(process.execPath, [join(root, 'scripts', 'build.mjs')]);
    if (status !== 0) giveUp('The service could not be built; the reason stands above.');
  }
  return run(process.execPath, ['--no-warnings', program, ...args], {
    cwd: process.env.INIT_CWD ?? process.cwd(),
  });
}

if (process.argv[1] === import.meta.filename) {
  process.exitCode = await runService(process.argv.slice(2));
}
