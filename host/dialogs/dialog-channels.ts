import type {
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from '../../app/src/platform/dialog-options';

/** Where the page of every dialog window lies, and its script. */
export const DIALOG_PREFIX = '/dialog/';

/** Between a dialog window's page and the main process, which listens to these windows only. */
export const dialogChannels = {
  /** The page is drawn, and needs this height: now it can be seen. */
  ready: 'host:dialog-ready',
  /** What the person decided. */
  done: 'host:dialog-done',
  /** Requests of the file chooser. */
  listFolder: 'host:dialog-list-folder',
  makeFolder: 'host:dialog-make-folder',
  hasFile: 'host:dialog-has-file',
} as const;

/** What a dialog window is for, as its load settings say. */
export type DialogContent =
  | { readonly kind: 'message-box'; readonly options: MessageBoxOptions }
  | ({ readonly kind: 'file-chooser' } & FileChooserContent);

export interface FileChooserContent {
  readonly purpose: 'open' | 'save';
  readonly options: OpenDialogOptions & SaveDialogOptions;
  readonly isDark: boolean;
  readonly places: readonly Place[];
  readonly folder: string;
  /** The name on offer when saving. */
  readonly name: string;
  /** The chooser's own texts in the person's language, by their English form. */
  readonly texts: Readonly<Record<string, string>>;
}

export interface FileChoice {
  readonly paths: readonly string[];
  /** Where the person was last. */
  readonly folder: string;
}

export interface Place {
  readonly label: string;
  readonly path: string;
}

export interface FolderView {
  readonly path: string;
  readonly entries: readonly FolderEntry[];
}

export interface FolderEntry {
  readonly name: string;
  readonly isFolder: boolean;
  readonly size: number;
  /** Milliseconds since 1970. */
  readonly modifiedAt: number;
}
