import type { HostWindow } from '../contract';
import { PAGE_ORIGIN } from '../page-origin';
import type { PageLink } from '../page-link';
import type { AuxiliaryWindowOptions } from '../windows';
import { DIALOG_PREFIX, dialogChannels, type DialogContent } from './dialog-channels';

export interface DialogWindowsOptions {
  readonly link: PageLink;
  /** The built script of `page/dialog-page.ts`. */
  readonly scriptPath: string;
  createAuxiliaryWindow(options: AuxiliaryWindowOptions): HostWindow;
}

export interface DialogFrame {
  readonly title: string;
  readonly width: number;
  readonly height: number;
  readonly resizable?: boolean;
  readonly parent?: HostWindow;
}

interface OpenDialog {
  readonly window: HostWindow;
  done(answer: unknown): void;
}

const PAGE = `<!doctype html>
<html>
  <meta charset="utf-8" />
  <title>Quenby</title>
  <link rel="icon" href="/window-icon" />
  <link rel="stylesheet" href="/fonts/inter.css" />
  <body></body>
  <script src="${DIALOG_PREFIX}page.js"></script>
</html>`;

/** Small windows of our own that ask the person something. */
export class DialogWindows {
  private readonly open = new Map<number, OpenDialog>();

  constructor(private readonly options: DialogWindowsOptions) {
    const { link, scriptPath } = options;
    link.serve(
      DIALOG_PREFIX,
      path =>
        path === 'page.js'
          ? { contentType: 'text/javascript', body: { file: scriptPath } }
          : { contentType: 'text/html', body: PAGE },
      'public',
    );
    link.onPage(dialogChannels.ready, (windowId, height) => this.ready(windowId, Number(height)));
    link.onPage(dialogChannels.done, (windowId, answer) => this.open.get(windowId)?.done(answer));
  }

  isOpen(windowId: number): boolean {
    return this.open.has(windowId);
  }

  /** Resolves with what the person decided, or with nothing when they closed the window or `until` did. */
  ask(content: DialogContent, frame: DialogFrame, until?: AbortSignal): Promise<unknown> {
    const window = this.options.createAuxiliaryWindow({
      address: PAGE_ORIGIN + DIALOG_PREFIX,
      loadSettings: { dialog: content },
      resizable: false,
      ...frame,
    });
    return new Promise(resolve => {
      const done = (decision?: unknown) => {
        this.open.delete(window.id);
        resolve(decision);
        window.destroy();
      };
      this.open.set(window.id, { window, done });
      window.once('closed', () => done());
      // Nobody could answer any more.
      window.once('page-gone', () => done());
      until?.addEventListener('abort', () => done());
    });
  }

  /** Shown only now, so that it neither flashes nor changes its size before the person's eyes. */
  private ready(windowId: number, height: number) {
    const dialog = this.open.get(windowId);
    if (!dialog) return;
    const { window } = dialog;
    if (height > 0) window.setBounds({ height });
    window.center();
    window.show();
    window.focus();
  }
}
