import type { HostFiles } from './contract';
import { pathOfKeptFile } from './files/page-elements';
import { EDITING_KEY, hostChannels } from './messages/channels';
import type { PageLink } from './page-link';
import type { Point, WindowEdge } from './window-edge';
import type { Windows } from './windows';

/** Chromium's names for the commands of a page. */
const EDITING_COMMANDS: Readonly<Record<string, string>> = {
  copy: 'Copy',
  cut: 'Cut',
  paste: 'Paste',
  pasteAndMatchStyle: 'PasteAndMatchStyle',
  selectAll: 'SelectAll',
  undo: 'Undo',
  redo: 'Redo',
};

/** What the host's own script in each page asks for. */
export function answerWindowRequests(link: PageLink, windows: Windows, files: HostFiles) {
  const pageOf = (windowId: number) => windows.get(windowId)?.chromiumPage;

  link.onPage(hostChannels.edit, (windowId, command: string) => {
    const name = EDITING_COMMANDS[command];
    // The command rides on a key press, which goes to whatever frame has the focus.
    const press = { type: 'rawKeyDown', commands: [name], ...EDITING_KEY };
    if (name) pageOf(windowId)?.tell('Input.dispatchKeyEvent', press);
  });
  link.onPage(hostChannels.pathOfFile, async (windowId, key: unknown) => {
    const page = pageOf(windowId);
    const path = page ? await pathOfKeptFile(page, Number(key)) : '';
    // By choosing or dropping the file the person has given it to the page.
    if (path) files.allow(path);
    return path;
  });
  link.onPage(hostChannels.dragWindow, (windowId, edge: WindowEdge | null, press: Point) =>
    windows.get(windowId)?.nativeWindow?.followPointer(edge, press),
  );
  link.onPage(hostChannels.toggleMaximized, windowId => {
    const window = windows.get(windowId);
    if (window?.state.isMaximized) window.unmaximize();
    else if (window?.state.isResizable) window.maximize();
  });
}
