/** Type check, import rules and format, side by side. */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { root, run } from './project.mjs';

// The compiler's native build checks in a second what takes its library half a minute; the import
// rules still need the library.
const compiler = 'typescript-native/bin/tsc';

const checks = [
  [compiler, '-p', 'tsconfig.pages.json'],
  [compiler, '-p', 'tsconfig.node.json'],
  [
    'dependency-cruiser/bin/dependency-cruise.mjs',
    '--config',
    '.dependency-cruiser.cjs',
    'app',
    'host',
    'engine',
    'service',
    'testing',
  ],
  ['prettier/bin/prettier.cjs', '--check', '--cache', '--log-level=warn', '.'],
];

/** Whether each check succeeded. */
export const check = () =>
  Promise.all(
    checks.map(async ([tool, ...args]) => {
      return (await run(process.execPath, [join(root, 'node_modules', tool), ...args])) === 0;
    }),
  );

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  process.exitCode = (await check()).every(Boolean) ? 0 : 1;
}
