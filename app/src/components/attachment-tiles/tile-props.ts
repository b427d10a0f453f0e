import type { HTMLAttributes, Ref } from 'react';
import { localized } from '../../intl';
import type { MenuItem } from '../../platform/context-menu';
import { menuBridge } from '../../platform/menu-bridge';

/** How far the fetching of a file has come. */
export interface Download {
  /** "downloading" as long as it goes on. */
  readonly state: string;
  readonly percent?: number;
}

/** What both kinds of attachment tile are told. An action that is missing is not offered. */
export interface AttachmentTileProps extends HTMLAttributes<HTMLDivElement> {
  /** Where the file is: a path, or an address in the browser build. */
  readonly filePath?: string | null;
  readonly displayName?: string;
  readonly download?: Download | null;
  readonly onOpenAttachment?: () => void;
  readonly onSaveAttachment?: () => void;
  readonly onRemoveAttachment?: () => void;
  readonly ref?: Ref<HTMLDivElement>;
}

const ATTRIBUTES =
  /^(on[A-Z]\w*|aria-.*|data-.*|id|title|role|lang|dir|hidden|style|tabIndex|spellCheck|contentEditable|suppressContentEditableWarning)$/;

/** Callers pass on whatever they have been given; elements take what is made for them. */
export function elementAttributes(props: object): HTMLAttributes<HTMLDivElement> {
  return Object.fromEntries(Object.entries(props).filter(([name]) => ATTRIBUTES.test(name)));
}

export interface TileActions {
  readonly open?: () => void;
  readonly preview?: () => void;
  readonly save?: () => void;
  /** Only offered by a tile that offers nothing else. */
  readonly remove?: () => void;
}

export function showMenuOfTile({ open, preview, save, remove }: TileActions): void {
  const items: readonly (MenuItem | undefined)[] = [
    open && { label: localized('Open'), click: open },
    preview && { label: localized('Preview'), click: preview },
    save && { label: localized('Save Into...'), click: save },
  ];
  const hasOthers = items.some(Boolean);
  menuBridge.popupTemplate(
    hasOthers || !remove ? items : [{ label: localized('Remove'), click: remove }],
  );
}
