export interface MessageBoxOptions {
  readonly type?: 'none' | 'info' | 'error' | 'question' | 'warning';
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultId?: number;
  /** What closing the box counts as. */
  readonly cancelId: number;
  readonly checkboxLabel?: string;
}

export interface MessageBoxAnswer {
  /** The index of the pressed button. */
  readonly response: number;
  readonly checkboxChecked: boolean;
}

interface FileDialogOptions {
  readonly title?: string;
  readonly buttonLabel?: string;
  /** A folder to begin in, or a whole path: then its last part is the name on offer. */
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
}

export interface FileFilter {
  readonly name: string;
  /** Without their dots; "*" stands for any. */
  readonly extensions: readonly string[];
}

export interface OpenDialogOptions extends FileDialogOptions {
  readonly properties?: readonly (
    'openFile' | 'openDirectory' | 'createDirectory' | 'multiSelections'
  )[];
}

export type SaveDialogOptions = FileDialogOptions;
