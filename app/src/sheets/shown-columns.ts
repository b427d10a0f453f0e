import { WorkspaceStore } from '../flux/stores/workspace-store';
import type { ColumnLocation, Sheet } from '../flux/stores/workspace/sheets';
import { ComponentRegistry } from '../registries/component-registry';

/**
 * The columns of a sheet that have something to show, less those that the person has hidden. An empty
 * one would take its part of the window all the same.
 */
export function shownColumns({ columns }: Sheet): readonly ColumnLocation[] {
  const mode = WorkspaceStore.layoutMode();
  const visible = (columns[mode] ?? []).filter(
    location => !WorkspaceStore.isLocationHidden(location),
  );
  const used = visible.filter(
    location => ComponentRegistry.findComponentsMatching({ location, mode }).length > 0,
  );
  // A window in which no package works still has a toolbar, and with it the means to close it.
  return used.length > 0 ? used : visible;
}
