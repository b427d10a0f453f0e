/** Type check and import rules, side by side. */
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const bin = name => `${root}node_modules/.bin/${name}`;

const checks = [
  [bin('tsc'), ['-p', 'tsconfig.pages.json']],
  [bin('tsc'), ['-p', 'tsconfig.node.json']],
  [bin('depcruise'), ['--config', '.dependency-cruiser.cjs', 'app', 'host', 'engine', 'testing']],
];

const results = await Promise.all(
  checks.map(
    ([command, args]) =>
      new Promise(resolve =>
        spawn(command, args, { cwd: root, stdio: 'inherit' }).on('close', resolve),
      ),
  ),
);
process.exitCode = results.some(code => code !== 0) ? 1 : 0;
