/** Runs the mail service for browsers, after installing and building what that takes. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { installNpmPackages } from './npm-packages.mjs';
import { dist, run } from './project.mjs';
import { installMissing, needs } from './system-packages.mjs';

export async function runService(args) {
  await installMissing(needs.service);
  await installNpmPackages();
  const program = join(dist, 'service', 'main.js');
  // Commands work beside the running service, whose program must stay the one it was started from.
  const isCommand = args.some(arg => arg === 'person' || arg === 'mailbox');
  if (!isCommand || !existsSync(program)) {
    const { buildAll } = await import('./build.mjs');
    await buildAll();
  }
  return run(process.execPath, ['--no-warnings', program, ...args], {
    cwd: process.env.INIT_CWD ?? process.cwd(),
  });
}

if (process.argv[1] === import.meta.filename) {
  process.exitCode = await runService(process.argv.slice(2));
}
