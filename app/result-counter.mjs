/**
 * Reads what a type check has reported from `results.txt`, and counts the errors of each source. Those with
 * the most stand last, where they are seen.
 */
import { readFileSync } from 'node:fs';

/** Stands before the place of an error, as in `src/intl.ts(12,5)`. */
const EXTENSION = /\.tsx?\(/;

const counts = new Map();
let total = 0;
for (const line of readFileSync('results.txt', 'utf8').split('\n')) {
  console.log(line);
  const end = line.search(EXTENSION);
  if (end === -1) continue;
  const source = line.slice(0, end);
  counts.set(source, (counts.get(source) ?? 0) + 1);
  total += 1;
}
for (const [source, count] of [...counts].sort(([, a], [, b]) => a - b)) {
  console.log(`${count} ${source}`);
}
console.log(total);
