/**
 * Installs and builds what is missing, then runs type check, import rules and tests.
 * Arguments go to the test runner: `npm test -- engine` runs what has "engine" in its path.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { installNpmPackages } from './npm-packages.mjs';
import { root, run } from './project.mjs';
import { installMissing, needs } from './system-packages.mjs';

await installMissing([...needs.window, ...needs.tests]);
await installNpmPackages();
const { check } = await import('./check.mjs');
const { buildAll } = await import('./build.mjs');
const { checkLanguages } = await import('./check-languages.mjs');

// The person's own desktop: no test may open a window there or touch a password.
for (const name of ['DISPLAY', 'WAYLAND_DISPLAY', 'DBUS_SESSION_BUS_ADDRESS']) {
  delete process.env[name];
}

let passed = 0;
let failed = 0;
const count = succeeded => (succeeded ? (passed += 1) : (failed += 1));

for (const succeeded of await check()) count(succeeded);
count(await checkLanguages().catch(tellWhy));
count(await buildAll().then(() => true, tellWhy));
await runTests(process.argv.slice(2));
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed === 0 ? 0 : 1;

async function runTests(args) {
  const folder = await mkdtemp(join(tmpdir(), 'quenby-test-'));
  const report = join(folder, 'report.json');
  const status = await run(join(root, 'node_modules/.bin/vitest'), [
    ...['run', '--reporter=default', '--reporter=json', `--outputFile.json=${report}`],
    ...args,
  ]);
  const results = await readFile(report, 'utf8').then(JSON.parse, () => null);
  await rm(folder, { recursive: true, force: true });
  passed += results?.numPassedTests ?? 0;
  const failures = results?.numFailedTests ?? 0;
  // An error outside of any test, or a file that could not be loaded, counts too.
  failed += status === 0 ? failures : Math.max(failures, 1);
}

function tellWhy(error) {
  console.error(error);
  return false;
}
