/** Type check and import rules, side by side. */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { root, run } from './project.mjs';

const checks = [
  ['tsc', '-p', 'tsconfig.pages.json'],
  ['tsc', '-p', 'tsconfig.node.json'],
  ['depcruise', '--config', '.dependency-cruiser.cjs', 'app', 'host', 'engine', 'testing'],
];

/** Whether each check succeeded. */
export const check = () =>
  Promise.all(
    checks.map(async ([tool, ...args]) => {
      return (await run(join(root, 'node_modules/.bin', tool), args)) === 0;
    }),
  );

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  process.exitCode = (await check()).every(Boolean) ? 0 : 1;
}
