import type {
  MessageBoxAnswer,
  MessageBoxOptions,
  OpenDialogOptions,
  SaveDialogOptions,
} from '../../app/src/platform/dialog-options';
import type { HostDialogs, HostWindow } from '../contract';
import type { OpenPlaces } from '../files/open-places';
import type { PageServices } from '../page-services';
import type { DialogWindows } from './dialog-windows';
import type { FileChoosers } from './file-choosers';

interface DialogsOptions {
  readonly pages: PageServices;
  readonly windows: DialogWindows;
  readonly choosers: FileChoosers;
  readonly places: OpenPlaces;
}

/** A page that is alive takes a box at once. */
const PAGE_LIMIT_MS = 500;
/** For the message that it has taken it. */
const DELIVERY_MS = 200;

/** Asks the person: in the window that it is about, or in a small one of its own. */
export class Dialogs implements HostDialogs {
  private readonly waiting = new Map<number, WaitingBox>();
  private lastBox = 0;

  constructor(private readonly options: DialogsOptions) {
    const { pages } = options;
    pages.hear('dialog:message-box-taken', (_window, box) => this.waiting.get(box)?.taken());
    pages.hear('dialog:message-box-answered', (_window, box, answer) =>
      this.waiting.get(box)?.answered(answer),
    );
    pages.answer('dialog:message-box', (window, box) => this.askInOwnWindow(box, window));
    pages.answer('dialog:open', (window, open, isDark) => this.open(open, window, isDark));
    pages.answer('dialog:save', (window, save, isDark) => this.save(save, window, isDark));
  }

  async messageBox(
    options: MessageBoxOptions,
    parent?: HostWindow,
    until?: AbortSignal,
  ): Promise<MessageBoxAnswer> {
    const isInSight = parent?.state.isVisible && !parent.state.isMinimized;
    // A page takes nothing back that it shows.
    const answer = isInSight && !until ? await this.askInPage(options, parent) : null;
    return answer ?? this.askInOwnWindow(options, parent, until);
  }

  async open(options: OpenDialogOptions, parent?: HostWindow, isDark?: boolean): Promise<string[]> {
    const paths = await this.options.choosers.open(options, parent, isDark);
    for (const path of paths) this.options.places.allow(path);
    return paths;
  }

  async save(
    options: SaveDialogOptions,
    parent?: HostWindow,
    isDark?: boolean,
  ): Promise<string | undefined> {
    const path = await this.options.choosers.save(options, parent, isDark);
    if (path) this.options.places.allow(path);
    return path;
  }

  /** Null when the page cannot show a box, or has gone before it was answered. */
  private askInPage(
    options: MessageBoxOptions,
    window: HostWindow,
  ): Promise<MessageBoxAnswer | null> {
    const { pages } = this.options;
    const box = ++this.lastBox;
    return new Promise(resolve => {
      const settle = (answer: MessageBoxAnswer | null) => {
        clearTimeout(timer);
        keepPage();
        this.waiting.delete(box);
        resolve(answer);
      };
      const timer = setTimeout(settle, PAGE_LIMIT_MS + DELIVERY_MS, null);
      const keepPage = pages.whenPageEnds(window, () => settle(null));
      this.waiting.set(box, { taken: () => clearTimeout(timer), answered: settle });
      pages.tell(window, 'dialog:show-message-box', box, options, Date.now() + PAGE_LIMIT_MS);
    });
  }

  private async askInOwnWindow(
    options: MessageBoxOptions,
    parent?: HostWindow,
    until?: AbortSignal,
  ): Promise<MessageBoxAnswer> {
    // The desktop would hide it together with a window that is out of sight.
    const owner = parent?.state.isVisible && !parent.isDestroyed ? parent : undefined;
    const answer = await this.options.windows.ask(
      { kind: 'message-box', options },
      { title: options.title || 'Quenby', width: 440, height: 160, parent: owner },
      until,
    );
    return (answer ?? {
      response: options.cancelId,
      checkboxChecked: false,
    }) as MessageBoxAnswer;
  }
}

interface WaitingBox {
  /** The page is alive, and shows it as soon as no other box is in the way. */
  taken(): void;
  answered(answer: MessageBoxAnswer): void;
}
