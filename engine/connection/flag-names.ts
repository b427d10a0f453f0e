/** Servers may write their own flags in any case. Everywhere else they are called as here: "\Seen". */
export function usualFlags(flags: Iterable<string> = []): ReadonlySet<string> {
  return new Set([...flags].map(usualFlag));
}

function usualFlag(flag: string): string {
  if (!flag.startsWith('\\')) return flag;
  if (/^\\nonexistent$/i.test(flag)) return '\\NonExistent';
  return flag.slice(0, 2).toUpperCase() + flag.slice(2).toLowerCase();
}
