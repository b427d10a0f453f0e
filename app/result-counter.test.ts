/*
 * Runs the counter as a process of its own on a report in a temporary folder, and compares
 * everything that it prints.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';

const script = fileURLToPath(new URL('./result-counter.mjs', import.meta.url));

// `src/a.ts` and `src/a.tsx` count as one source, `src/a`. The second line counts for `src/b`
// alone, because only the first place in a line matters. With one error each, `src/b` and `src/c`
// keep the order in which they appeared.
it.each([
  ['', ['0']],
  [
    [
      'src/a.ts(1,2): error TS1: One',
      'src/b.tsx(1,2): error TS2: As in src/a.ts(3,4)',
      '  that goes on here',
      'src/a.tsx(5,6): error TS1: Two',
      'src/c.ts(7,8): error TS1: Three',
      '',
    ].join('\n'),
    ['1 src/b', '1 src/c', '2 src/a', '4'],
  ],
])('counts the errors of each source in %j', (report, counts) => {
  const folder = mkdtempSync(join(tmpdir(), 'quenby-counter-'));
  try {
    writeFileSync(join(folder, 'results.txt'), report);
    // The script reads `results.txt` from its working directory, hence `cwd`.
    const output = execFileSync(process.execPath, [script], { cwd: folder, encoding: 'utf8' });
    expect(output).toBe(`${report}\n${counts.join('\n')}\n`);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
