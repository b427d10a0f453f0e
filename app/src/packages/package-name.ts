/** A package's name becomes part of paths, addresses and key paths. */
export function isValidPackageName(name: unknown): name is string {
  return typeof name === 'string' && /^[a-zA-Z0-9._-]+$/.test(name) && !/^\.\.?$/.test(name);
}
