/** 1 when the first is newer, -1 when it is older. A missing part counts as 0. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [partsOfA, partsOfB] = [a, b].map(version => version.split('.').map(toNumber));
  for (let i = 0; i < Math.max(partsOfA!.length, partsOfB!.length); i++) {
    const difference = (partsOfA![i] ?? 0) - (partsOfB![i] ?? 0);
    if (difference !== 0) return difference > 0 ? 1 : -1;
  }
  return 0;
}

/** "3-beta" is 3. */
const toNumber = (part: string) => parseInt(part, 10) || 0;
