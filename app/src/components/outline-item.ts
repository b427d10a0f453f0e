import type { CSSProperties, DragEvent, SyntheticEvent } from 'react';

/** Every callback gets the record itself first. */
type Callback<Args extends unknown[] = []> = (item: any, ...args: Args) => void;

/**
 * One entry of a tree, as its owner describes it. The tree asks for every change by a callback, and gets
 * new records then. Owners may keep further members in it.
 */
export interface OutlineItem {
  /** Different from its siblings'. */
  readonly id: string;
  readonly name: string;
  readonly children: readonly OutlineItem[];
  readonly collapsed?: boolean;
  readonly selected?: boolean;
  /** Turning true opens the field for the name. */
  readonly editing?: boolean;
  readonly count?: number;
  readonly counterStyle?: string;
  readonly iconName?: string;
  readonly className?: string;
  readonly nameStyle?: CSSProperties;
  /** What its menu calls it, such as "Folder"; else its name. */
  readonly contextMenuLabel?: string;
  readonly inputPlaceholder?: string;

  readonly onSelect?: Callback;
  readonly onEdited?: Callback<[text: string]>;
  readonly onDelete?: Callback;
  readonly onCreateChild?: Callback<[name: string]>;
  readonly onExport?: Callback;
  readonly onExportMbox?: Callback;
  readonly onCollapseToggled?: Callback;
  readonly shouldAcceptDrop?: (item: any, event: DragEvent) => boolean;
  readonly onDrop?: Callback<[event: DragEvent]>;
  readonly onInputCleared?: Callback<[event: SyntheticEvent]>;
}

/** A drag that rests this long on something closed opens it. */
export const EXPAND_AFTER_MS = 650;
