import type * as QuenbyExports from 'quenby-exports';

/** The shared classes, stores and services of a window, by name. */
export type ExportsHub = typeof QuenbyExports;

let installed: ExportsHub | null = null;

/** Called once, when the window has loaded its exports. */
export function installHub(exports: ExportsHub): void {
  installed = exports;
}

/**
 * The way up for modules below the stores. Models are also used by the sync engine, which has no
 * stores: importing one would drag the whole client into it. So they ask here, at the moment of
 * the call.
 */
export function hub(): ExportsHub {
  if (!installed) throw new Error('hub - stores are only available in a window');
  return installed;
}
