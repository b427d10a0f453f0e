/** Searching is a package of its own, which people can leave out. */
export function canSearch(): boolean {
  return AppEnv.packages.isPackageActive('thread-search');
}
