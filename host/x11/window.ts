import { EventEmitter } from 'node:events';
import x11 from 'x11';
import type { Rectangle } from '../../app/src/platform/host-page';
import type {
  NativeWindow,
  NativeWindowEvents,
  NativeWindowState,
  SizeLimits,
} from '../window-system';
import type { Point, WindowEdge } from '../window-edge';
import type { XConnection } from './connection';
import { MOMENT, NormalBounds } from './normal-bounds';
import { dragWithPointer } from './pointer-drag';
import { isSameRectangle } from './rectangles';
import { sizeHints } from './size-hints';

const REPLACE = 0;
const ICONIC = 3;
const NO_PIXMAP = 0;
const HINT_AT_DECORATIONS = 2;
const ADD_STATE = 1;
const REMOVE_STATE = 0;
const MOVE = 8;
const LEFT_BUTTON = 1;
/** The desktop obeys a person's wish at once; a program's own wish to be in front may be refused. */
const FROM_PERSON = 2;
const FROM_PROGRAM = 1;

const ATOMS = {
  hints: 'WM_NORMAL_HINTS',
  hintsType: 'WM_SIZE_HINTS',
  managed: 'WM_STATE',
  changeState: 'WM_CHANGE_STATE',
  decorations: '_MOTIF_WM_HINTS',
  frameExtents: '_NET_FRAME_EXTENTS',
  activate: '_NET_ACTIVE_WINDOW',
  moveResize: '_NET_WM_MOVERESIZE',
  state: '_NET_WM_STATE',
  minimized: '_NET_WM_STATE_HIDDEN',
  maximizedX: '_NET_WM_STATE_MAXIMIZED_HORZ',
  maximizedY: '_NET_WM_STATE_MAXIMIZED_VERT',
  fullScreen: '_NET_WM_STATE_FULLSCREEN',
  transientFor: 'WM_TRANSIENT_FOR',
  windowType: '_NET_WM_WINDOW_TYPE',
  dialogType: '_NET_WM_WINDOW_TYPE_DIALOG',
  atom: 'ATOM',
  window: 'WINDOW',
} as const;
type Atoms = Readonly<Record<keyof typeof ATOMS, number>>;

/** A window manager that has not done it by then will not do it. */
const LONGEST_MOVE_MS = 3000;

const pause = (milliseconds: number) => new Promise(done => setTimeout(done, milliseconds));

interface Screen {
  readonly scale: number;
  /** What is in it is drawn but not seen. */
  readonly hiddenParent: number;
  now(): Promise<number>;
}

export class X11Window extends EventEmitter<NativeWindowEvents> implements NativeWindow {
  state: NativeWindowState;
  limits: SizeLimits = { minimum: { width: 1, height: 1 }, isResizable: true };
  private readonly normal = new NormalBounds({ x: 0, y: 0, width: 1, height: 1 });
  private isShown = false;
  private hasFrame = true;
  /** Counts the bounds that were asked for. */
  private lastWish = 0;
  /** While the window manager is at it: until then the window is still where it was seen last. */
  private moving: NodeJS.Timeout | undefined;
  private seen: Rectangle | null = null;
  /** Until the window manager is done with a frame that the window should not have. */
  private reframing: NodeJS.Timeout | undefined;
  private isRefreshing = false;
  private mustRefreshAgain = false;
  /** Showing and hiding take the window manager a moment each, and must not overtake each other. */
  private steps: Promise<unknown> = Promise.resolve();

  static async create(connection: XConnection, id: number, screen: Screen) {
    const names = Object.entries(ATOMS);
    const atoms = await Promise.all(names.map(([, name]) => connection.atom(name)));
    return new X11Window(
      connection,
      id,
      screen,
      Object.fromEntries(names.map(([key], index) => [key, atoms[index]])) as Atoms,
    );
  }

  private constructor(
    private readonly connection: XConnection,
    readonly id: number,
    private readonly screen: Screen,
    private readonly atoms: Atoms,
  ) {
    super();
    this.state = {
      bounds: this.normalBounds,
      normalBounds: this.normalBounds,
      isFocused: false,
      isMinimized: false,
      isMaximized: false,
      isFullScreen: false,
    };
    const { StructureNotify, PropertyChange } = x11.eventMask;
    connection.requests.ChangeWindowAttributes(id, {
      // Chromium's own is light, and would flash each time that a dark window appears.
      backgroundPixmap: NO_PIXMAP,
      eventMask: StructureNotify! | PropertyChange!,
    });
    this.takeBack();
  }

  show() {
    this.next(async () => {
      if (this.isShown) return;
      await this.leaveManager();
      const { requests, root } = this.connection;
      const { x, y } = this.inPixels(this.normalBounds);
      requests.UnmapWindow(this.id);
      requests.ReparentWindow(this.id, root, x, y);
      requests.ConfigureWindow(this.id, this.inPixels(this.normalBounds));
      this.writeHints();
      this.writeFrame();
      // The window manager forgot it when the window was hidden.
      this.writeState();
      requests.MapWindow(this.id);
      this.isShown = true;
      this.refresh();
    });
  }

  hide() {
    this.next(async () => {
      if (!this.isShown) return;
      this.isShown = false;
      this.withdraw();
      this.change({ isFocused: false, isMinimized: false });
      await this.untilForgotten();
    });
  }

  /**
   * Chromium maps its windows itself, and on a busy machine the window manager hears of that before we do. GNOME's
   * would show a hidden window without its page, and break down over one that is shown while it has it already.
   */
  private takeBack() {
    this.next(async () => {
      if (this.isShown || !(await this.leaveManager())) return;
      const { requests } = this.connection;
      requests.ReparentWindow(this.id, this.screen.hiddenParent, 0, 0);
      requests.MapWindow(this.id);
    });
  }

  /** False when the window manager does not have the window. */
  private async leaveManager(): Promise<boolean> {
    if (!(await this.isManaged())) return false;
    this.withdraw();
    await this.untilForgotten();
    return true;
  }

  private withdraw() {
    const { requests, root } = this.connection;
    requests.UnmapWindow(this.id);
    // A minimised window is unmapped already: only this message tells that it is to disappear.
    const { SubstructureNotify, SubstructureRedirect } = x11.eventMask;
    requests.SendEvent(root, 0, SubstructureNotify! | SubstructureRedirect!, {
      name: 'UnmapNotify',
      event: root,
      wid: this.id,
      fromConfigure: false,
    });
  }

  focus() {
    this.next(async () =>
      // Some desktops follow to another workspace only who knows the time.
      this.tellManager(this.atoms.activate, [FROM_PERSON, await this.screen.now(), 0]),
    );
  }

  minimize() {
    this.next(() => this.tellManager(this.atoms.changeState, [ICONIC]));
  }

  restore() {
    this.next(() => {
      if (this.isShown && this.state.isMinimized) this.connection.requests.MapWindow(this.id);
    });
  }

  setMaximized(isMaximized: boolean) {
    this.setState({ isMaximized }, [this.atoms.maximizedX, this.atoms.maximizedY]);
  }

  setFullScreen(isFullScreen: boolean) {
    this.setState({ isFullScreen }, [this.atoms.fullScreen]);
  }

  setBounds(change: Partial<Rectangle>) {
    const bounds = { ...this.state.bounds, ...change };
    this.normal.current = bounds;
    this.lastWish++;
    clearTimeout(this.moving);
    this.moving = setTimeout(() => {
      this.moving = undefined;
      this.refresh();
    }, LONGEST_MOVE_MS).unref();
    this.change({ bounds, normalBounds: bounds });
    this.next(() => {
      // A window of fixed size would keep the former one.
      this.writeHints();
      this.connection.requests.ConfigureWindow(this.id, this.inPixels(change));
    });
  }

  setSizeLimits(limits: SizeLimits) {
    this.limits = limits;
    this.next(() => this.writeHints());
  }

  setFrame(frame: boolean) {
    this.hasFrame = frame;
    this.next(() => this.writeFrame());
  }

  setParent(parent: NativeWindow) {
    const { transientFor, windowType, dialogType, atom, window } = this.atoms;
    const { requests } = this.connection;
    const parentId = (parent as X11Window).id;
    this.next(() => {
      requests.ChangeProperty(REPLACE, this.id, transientFor, window, 32, [parentId]);
      requests.ChangeProperty(REPLACE, this.id, windowType, atom, 32, [dialogType]);
    });
  }

  followPointer(edge: WindowEdge | null, press: Point) {
    return dragWithPointer(this, this.connection, this.screen.scale, edge, press);
  }

  /** With the pointer, whose button is down. */
  moveByDesktop(press: Point) {
    const { x, y } = this.inPixels(press);
    this.tellManager(this.atoms.moveResize, [x, y, MOVE, LEFT_BUTTON, FROM_PROGRAM]);
  }

  /** The size it has when it is not maximised. */
  get normalBounds(): Rectangle {
    return this.normal.current;
  }

  /** Ends being maximised in a place of the caller's choice. */
  returnToNormal(bounds: Rectangle) {
    this.normal.current = bounds;
    this.setMaximized(false);
  }

  setFocused(isFocused: boolean) {
    this.change({ isFocused });
  }

  /** Something about the window has changed on the desktop: looks what it is. */
  refresh() {
    this.mustRefreshAgain = true;
    if (this.isRefreshing) return;
    this.isRefreshing = true;
    void (async () => {
      while (this.mustRefreshAgain) {
        this.mustRefreshAgain = false;
        await this.readState();
      }
      this.isRefreshing = false;
    })();
  }

  private async readState() {
    const { atoms, connection, id } = this;
    const { requests, root } = connection;
    const [size, place, extents, states, decorations] = await Promise.all([
      connection.ask<{ width: number; height: number }>(a => requests.GetGeometry(id, a)),
      connection.ask<{ destX: number; destY: number }>(a =>
        requests.TranslateCoordinates(id, root, 0, 0, a),
      ),
      connection.property(id, atoms.frameExtents),
      connection.property(id, atoms.state),
      connection.property(id, atoms.decorations),
    ]).catch(() => []);
    const [, , framed] = readNumbers(decorations ?? null);
    if (framed !== undefined && Boolean(framed) !== this.hasFrame) this.restoreFrame();
    if (!this.isShown) this.takeBack();
    // What a hidden window answers says nothing about where it will be.
    if (!size || !place || !this.isShown) return;
    const list = readNumbers(states ?? null);
    const [left = 0, , top = 0] = this.hasFrame ? readNumbers(extents ?? null) : [];
    const { scale } = this.screen;
    const bounds = this.withWish({
      x: Math.round((place.destX - left) / scale),
      y: Math.round((place.destY - top) / scale),
      width: Math.round(size.width / scale),
      height: Math.round(size.height / scale),
    });
    const isMaximized = list.includes(atoms.maximizedX) && list.includes(atoms.maximizedY);
    const isFullScreen = list.includes(atoms.fullScreen);
    const isMinimized = list.includes(atoms.minimized);
    this.normal.learn(bounds, !isMaximized && !isFullScreen && !isMinimized);
    const { normalBounds } = this;
    this.change({ bounds, normalBounds, isMaximized, isFullScreen, isMinimized });
  }

  /** Else whoever quits in that moment would find the window in its former place the next time. */
  private withWish(seen: Rectangle): Rectangle {
    if (this.moving && this.seen && isSameRectangle(seen, this.seen)) return this.state.bounds;
    clearTimeout(this.moving);
    this.moving = undefined;
    this.seen = seen;
    return seen;
  }

  private change(change: Partial<NativeWindowState>) {
    const before = JSON.stringify(this.state);
    this.state = { ...this.state, ...change };
    if (JSON.stringify(this.state) !== before) this.emit('change');
  }

  private setState(change: Partial<NativeWindowState>, states: readonly number[]) {
    const [isOn] = Object.values(change);
    this.next(() => {
      if (!this.isShown) {
        this.change(change);
        return;
      }
      this.tellManager(this.atoms.state, [
        isOn ? ADD_STATE : REMOVE_STATE,
        states[0]!,
        states[1] ?? 0,
        FROM_PROGRAM,
      ]);
      if (!isOn) void this.returnTo(this.normalBounds);
    });
  }

  /** Some window managers know of no other size when a window was shown maximised. */
  private async returnTo(normal: Rectangle) {
    const wish = this.lastWish;
    await pause(MOMENT);
    const { isMaximized, isFullScreen, bounds } = this.state;
    const isDone = !this.isShown || isMaximized || isFullScreen || isSameRectangle(bounds, normal);
    if (!isDone && wish === this.lastWish) this.setBounds(normal);
  }

  private tellManager(message: number, data: readonly number[]) {
    if (!this.isShown) return;
    const { requests, root } = this.connection;
    requests.SendClientMessage(root, this.id, message, 32, data);
  }

  private writeHints() {
    const { hints, hintsType } = this.atoms;
    const limits = {
      ...this.limits,
      minimum: this.inPixels(this.limits.minimum),
    };
    const data = sizeHints(this.inPixels(this.normalBounds), limits);
    this.connection.requests.ChangeProperty(REPLACE, this.id, hints, hintsType, 32, data);
  }

  private writeFrame() {
    const { decorations } = this.atoms;
    const hints = [HINT_AT_DECORATIONS, 0, this.hasFrame ? 1 : 0, 0, 0];
    this.connection.requests.ChangeProperty(REPLACE, this.id, decorations, decorations, 32, hints);
  }

  /**
   * Chromium wishes for a frame whenever it hears of the desktop's colours. A window manager that is still at it when
   * the wish changes again takes the window for a new one, and forgets that it was maximised.
   */
  private restoreFrame() {
    if (!this.isShown) return this.writeFrame();
    clearTimeout(this.reframing);
    this.reframing = setTimeout(() => this.writeFrame(), MOMENT).unref();
  }

  private writeState() {
    const { atoms, state } = this;
    const states = [
      ...(state.isMaximized ? [atoms.maximizedX, atoms.maximizedY] : []),
      ...(state.isFullScreen ? [atoms.fullScreen] : []),
    ];
    this.connection.requests.ChangeProperty(REPLACE, this.id, atoms.state, atoms.atom, 32, states);
  }

  /** A window shown again before the window manager let go of it would lose its states. */
  private async untilForgotten() {
    const deadline = performance.now() + LONGEST_MOVE_MS;
    while (await this.isManaged()) {
      if (performance.now() < deadline) await pause(10);
      // It has ended, and its word would stay.
      else this.connection.requests.DeleteProperty(this.id, this.atoms.managed);
    }
  }

  private async isManaged(): Promise<boolean> {
    const state = await this.connection.property(this.id, this.atoms.managed);
    return Boolean(state?.readUInt32LE(0));
  }

  private next(step: () => Promise<void> | void) {
    this.steps = this.steps.then(step).catch(() => {});
  }

  private inPixels<Sizes extends Partial<Rectangle>>(sizes: Sizes): Sizes & Record<string, number> {
    const entries = Object.entries(sizes).map(([name, value]) => [
      name,
      Math.round(value * this.screen.scale),
    ]);
    return Object.fromEntries(entries);
  }
}

function readNumbers(data: Buffer | null): number[] {
  if (!data) return [];
  return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4));
}
