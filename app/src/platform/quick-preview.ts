import type { InterfaceLanguages } from './app-boot';

/** An attachment that lies in the cache, for a window of its own. */
export interface AttachmentToPreview {
  readonly path: string;
  /** As people see it. */
  readonly name: string;
  readonly filename: string | null;
  readonly contentType: string | null;
  readonly size: number;
  /** As the window is that it was opened from. */
  readonly isDark: boolean;
  readonly zoom: number;
}

/** What the page of such a window begins with. */
export interface PreviewSettings {
  readonly file: Omit<AttachmentToPreview, 'path'>;
  readonly languages: InterfaceLanguages;
}

/** What it may ask the main process for, and nothing else. */
export type PreviewChannels = {
  readonly 'quickpreview:previewFileAsString': (options?: {
    readonly truncate?: boolean;
  }) => Promise<string>;
  readonly 'quickpreview:previewFileAsBuffer': () => Promise<Uint8Array>;
  /** Of a word processor's document. */
  readonly 'quickpreview:previewFileAsDocumentHTML': () => Promise<string>;
  readonly 'quickpreview:previewFileAsMarkdownHTML': () => Promise<string>;
  /** Asks the person where to. The name is the one on offer. */
  readonly 'quickpreview:saveFile': (name: string, bytes: Uint8Array) => Promise<void>;
  readonly 'quickpreview:finishWithData': (token: string, bytes: Uint8Array) => Promise<void>;
  /** Writes what the page shows now. */
  readonly 'quickpreview:finishCapture': (token: string) => Promise<void>;
};
