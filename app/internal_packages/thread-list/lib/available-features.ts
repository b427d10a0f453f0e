import { ComponentRegistry } from 'quenby-exports';

/** Answers need something to be written in. */
export function canWriteMail(): boolean {
  return ComponentRegistry.findComponentsMatching({ role: 'Composer' }).length > 0;
}

export function canSearch(): boolean {
  return AppEnv.packages.isPackageActive('thread-search');
}
