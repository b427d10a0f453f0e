/** UIDs as a server reads them: "3:5,9". Long runs matter: some servers cut lines at 8000 bytes. */
export function uidSet(uids: readonly number[]): string {
  const sorted = [...uids].sort((a, b) => a - b);
  const ranges: string[] = [];
  for (let start = 0; start < sorted.length;) {
    let end = start;
    while (end + 1 < sorted.length && sorted[end + 1] <= sorted[end] + 1) end++;
    const [first, last] = [sorted[start], sorted[end]];
    ranges.push(first === last ? `${first}` : `${first}:${last}`);
    start = end + 1;
  }
  return ranges.join(',');
}

/** Of so many, however scattered, every server accepts the names in one command. */
export const UIDS_PER_COMMAND = 500;

/** Cuts a long list of UIDs into commands that every server accepts. */
export function uidSets(uids: readonly number[], perCommand = UIDS_PER_COMMAND): string[] {
  const sorted = [...uids].sort((a, b) => a - b);
  const sets: string[] = [];
  for (let i = 0; i < sorted.length; i += perCommand) {
    sets.push(uidSet(sorted.slice(i, i + perCommand)));
  }
  return sets;
}
