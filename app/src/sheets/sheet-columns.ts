import { ResizableHandle } from '../components/resizable-region';
import type { ColumnLocation } from '../flux/stores/workspace/sheets';
import { isRTL } from '../intl';
import type { ComponentFacts } from '../registries/component-registry';

export interface SheetColumn {
  readonly location: ColumnLocation;
  readonly minWidth: number;
  readonly maxWidth: number;
  /** As the person has left it, or as its components would like it. */
  readonly width?: number | string;
  readonly handle: (typeof ResizableHandle)['Left' | 'Right'];
}

/** The widest that a column can be told to become. Such a column takes the room that is left. */
export const FLEXIBLE = 10_000;

/** How wide the columns of a sheet may be, by what their components say. One of them is flexible. */
export function measuredColumns(
  locations: readonly ColumnLocation[],
  componentsAt: (location: ColumnLocation) => readonly ComponentFacts[],
  savedWidth: (locationId: string) => number | undefined,
): SheetColumn[] {
  const columns = locations.map(location => {
    const styles = componentsAt(location).map(({ containerStyles }) => containerStyles ?? {});
    return {
      location,
      minWidth: Math.max(0, ...styles.map(({ minWidth = 0 }) => minWidth)),
      maxWidth: Math.min(FLEXIBLE, ...styles.map(({ maxWidth = FLEXIBLE }) => maxWidth)),
      width: savedWidth(location.id) ?? styles.find(({ width }) => width)?.width,
    };
  });
  const widest = columns.findIndex(
    ({ maxWidth }) => maxWidth === Math.max(...columns.map(column => column.maxWidth)),
  );
  // The edge towards the flexible column is the one that moves.
  const { Left, Right } = ResizableHandle;
  const [before, behind] = isRTL ? [Left, Right] : [Right, Left];
  return columns.map((column, index) => ({
    ...column,
    maxWidth: index === widest ? FLEXIBLE : column.maxWidth,
    handle: index < widest ? before : behind,
  }));
}
