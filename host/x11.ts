import { EventEmitter } from 'node:events';
import x11, { type XEvent } from 'x11';
import type { NativeWindow, WindowSystem, WindowSystemEvents } from './window-system';
import { connectToDisplay, type XConnection } from './x11/connection';
import { SelectedText } from './x11/selected-text';
import { X11Window } from './x11/window';

/**
 * Chromium makes invisible helpers of these sizes beside its real windows: the larger one when somebody
 * first types. On a screen with small pixels both take a multiple of them.
 */
const HELPER_SIZES = [1, 2, 3, 4].flatMap(scale => [10 * scale, 200 * scale]);
const LOCAL_PROCESS_ID = 2;

interface Catcher {
  readonly processId: number;
  caught(window: NativeWindow): void;
}

export async function openX11(display?: string): Promise<WindowSystem> {
  const connection = await connectToDisplay(display);
  const [resources, activeWindow, workArea] = await Promise.all([
    connection
      .ask<any>(answer => connection.requests.require('res', answer))
      .catch(cause => {
        throw new Error('The display does not tell whose a window is', { cause });
      }),
    connection.atom('_NET_ACTIVE_WINDOW'),
    connection.atom('_NET_WORKAREA'),
  ]);
  const system = new X11(connection, resources, { activeWindow, workArea });
  // Once the display has answered, it tells of every window that comes.
  await connection.property(connection.root, activeWindow);
  return system;
}

class X11 extends EventEmitter<WindowSystemEvents> implements WindowSystem {
  scale = 1;
  private readonly windows = new Map<number, X11Window>();
  /** Never mapped itself, so what is in it is drawn but not seen. */
  readonly hiddenParent: number;
  private readonly selectedText: SelectedText;
  private catcher: Catcher | null = null;

  constructor(
    private readonly connection: XConnection,
    private readonly resources: any,
    private readonly atoms: { readonly activeWindow: number; readonly workArea: number },
  ) {
    super();
    const { requests, root } = connection;
    this.hiddenParent = requests.AllocID();
    const { SubstructureNotify, StructureNotify, PropertyChange } = x11.eventMask;
    requests.CreateWindow(this.hiddenParent, root, 0, 0, 1, 1, 0, 0, 0, 0, {
      overrideRedirect: 1,
      eventMask: PropertyChange!,
    });
    this.selectedText = new SelectedText(connection, this.hiddenParent);
    requests.ChangeWindowAttributes(root, {
      eventMask: SubstructureNotify! | StructureNotify! | PropertyChange!,
    });
    requests.on('event', event => this.receive(event));
    requests.on('end', () => this.emit('lost'));
  }

  catchNextWindow(processId: number): Promise<NativeWindow> {
    return new Promise(resolve => {
      this.catcher = { processId, caught: resolve };
    });
  }

  /** What the display's clock says. It tells so only with an event: here, that nothing was written. */
  now(): Promise<number> {
    const { requests } = this.connection;
    return new Promise(resolve => {
      const hear = ({ name, wid, time }: XEvent) => {
        if (name !== 'PropertyNotify' || wid !== this.hiddenParent) return;
        requests.off('event', hear);
        resolve(time);
      };
      requests.on('event', hear);
      const { activeWindow } = this.atoms;
      requests.ChangeProperty(0, this.hiddenParent, activeWindow, activeWindow, 8, '');
    });
  }

  selectText(text: string) {
    void this.selectedText.write(text);
  }

  close() {
    this.removeAllListeners('lost');
    this.connection.close();
  }

  private receive(event: XEvent) {
    const { root } = this.connection;
    if (event.name === 'CreateNotify') {
      if (event.parent === root) void this.consider(event);
    } else if (event.name === 'DestroyNotify') {
      this.windows.delete(event.wid);
    } else if (event.wid !== root) {
      this.windows.get(event.wid)?.refresh();
    } else if (event.atom === this.atoms.activeWindow) {
      void this.updateFocus();
    } else if (event.atom === this.atoms.workArea || event.name === 'ConfigureNotify') {
      this.emit('screens-changed');
    }
  }

  /** Catches the window when it is the one that somebody waits for. */
  private async consider({ wid, width, height, overrideRedirect }: XEvent) {
    const isHelper = overrideRedirect || (width === height && HELPER_SIZES.includes(width!));
    if (isHelper || !this.catcher) return;
    const owner = await this.processOf(wid);
    if (!this.catcher || owner !== this.catcher.processId) return;
    const { caught } = this.catcher;
    this.catcher = null;
    // The window manager takes over a window when it is mapped, which Chromium does a moment later.
    this.connection.requests.ReparentWindow(wid, this.hiddenParent, 0, 0);
    const window = await X11Window.create(this.connection, wid, this);
    this.windows.set(wid, window);
    caught(window);
  }

  private async processOf(window: number): Promise<number | undefined> {
    const ids = await this.connection
      .ask<{ value: number[] }[]>(answer =>
        this.resources.QueryClientIds([{ client: window, mask: LOCAL_PROCESS_ID }], answer),
      )
      .catch(() => []);
    return ids[0]?.value[0];
  }

  private async updateFocus() {
    const active = await this.connection.property(this.connection.root, this.atoms.activeWindow);
    const focused = active?.readUInt32LE(0);
    // One window loses the focus before another gets it.
    for (const [id, window] of this.windows) if (id !== focused) window.setFocused(false);
    this.windows.get(focused ?? 0)?.setFocused(true);
  }
}
