import type { Location } from '../../../registries/component-registry';

/** `list` shows one pane at a time, `splitVertical` the conversation below the list. */
export type LayoutMode = 'list' | 'split' | 'splitVertical' | 'popout';

/** The modes that the person can choose between. */
export const CHOSEN_MODES = ['list', 'split', 'splitVertical'] as const;

/** A column, with the place for what belongs into the toolbar above it. */
export interface ColumnLocation extends Location {
  readonly Toolbar: Location;
}

/** A view that fills the window. */
export interface Sheet {
  readonly id: string;
  /** For each mode, from left to right. */
  readonly columns: Readonly<Partial<Record<LayoutMode, readonly ColumnLocation[]>>>;
  readonly supportedModes: readonly LayoutMode[];
  /** Whether it can be the one below all others. */
  readonly root: boolean;
  readonly name?: string;
  readonly icon?: string;
  readonly sidebarComponent?: unknown;
  readonly Toolbar: { readonly Left: Location; readonly Right: Location };
  readonly Header: Location;
  readonly Footer: Location;
}

export interface SheetOptions extends Partial<
  Pick<Sheet, 'root' | 'name' | 'icon' | 'sidebarComponent'>
> {
  /** Does not become the window's root sheet by being defined. */
  readonly silent?: boolean;
}

export type ColumnNames = Readonly<Partial<Record<LayoutMode, readonly string[]>>>;

/** Locations are compared by identity, so `locationNamed` must give the same one every time. */
export function createSheet(
  id: string,
  { root = false, name, icon, sidebarComponent }: SheetOptions,
  columns: ColumnNames,
  locationNamed: (name: string) => ColumnLocation,
): Sheet {
  const modes = Object.entries(columns) as [LayoutMode, readonly string[]][];
  return {
    id,
    columns: Object.fromEntries(modes.map(([mode, names]) => [mode, names.map(locationNamed)])),
    supportedModes: modes.map(([mode]) => mode),
    root,
    name,
    icon,
    sidebarComponent,
    Toolbar: {
      Left: { id: `Sheet:${id}:Toolbar:Left` },
      Right: { id: `Sheet:${id}:Toolbar:Right` },
    },
    Header: { id: `Sheet:${id}:Header` },
    Footer: { id: `Sheet:${id}:Footer` },
  };
}

/** The mode that a window is in: not every root sheet knows the one that the person prefers. */
export function modeFor(root: Sheet | undefined, wanted: LayoutMode): LayoutMode {
  if (!root) return 'list';
  return root.supportedModes.includes(wanted) ? wanted : root.supportedModes[0]!;
}
