/** Modules that must be compiled before a window can run them. */
export const SOURCE_SUFFIXES = ['.ts', '.tsx', '.jsx', '.mjs'] as const;

export function isSourceForm(path: string): boolean {
  return SOURCE_SUFFIXES.some(suffix => path.endsWith(suffix)) && !path.endsWith('.d.ts');
}
