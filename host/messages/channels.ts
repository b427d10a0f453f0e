/**
 * What the host and its own script in each page tell each other. Every page with that script may
 * use these channels; all others are heard from product windows only.
 */
export const hostChannels = {
  /** To the page: finish what would be lost, you are about to close. Comes with a number. */
  prepareUnload: 'host:prepare-unload',
  /** From the page: nothing is left to do. Repeats that number. */
  unloadReady: 'host:unload-ready',
  /** To the page: stop refusing to go. For a reload; a closed target is not asked anyway. */
  letGo: 'host:let-go',
  /** From the page: it will go now. */
  lettingGo: 'host:letting-go',
  /** To the page, which says `pong` as soon as it is free. */
  ping: 'host:ping',
  pong: 'host:pong',
  /** To the page: its new `HostState`. Pages may listen to learn of changes. */
  state: 'host:state',
  /** From the page: an `EditingCommand` for whatever frame has the focus. */
  edit: 'host:edit',
  /** Request of the page: where the file lies that it keeps under this number. */
  pathOfFile: 'host:path-of-file',
  /**
   * From the page: the window follows the pointer, held by a `WindowEdge` or as a whole (null). With
   * the place of the press on the screen, which the pointer may have left by now.
   */
  dragWindow: 'host:drag-window',
  /** From the page: its toolbar was double-clicked. */
  toggleMaximized: 'host:toggle-maximized',
} as const;

/** Begins the names of the channels above and of every other one between host and own pages. */
export const HOST_CHANNEL_PREFIX = 'host:';

/**
 * Requests whose answers may overtake messages that wait for a busy page. Everything else arrives in
 * the order in which it was sent; these are what the person is waiting for while a first sync floods
 * the window.
 */
export const URGENT_REQUESTS: ReadonlySet<string> = new Set(['database:query']);

/**
 * The key press that carries an editing command into the focused frame. No keyboard of today has
 * it and no keymap knows it.
 */
export const EDITING_KEY = { key: 'F24', code: 'F24', windowsVirtualKeyCode: 135 } as const;
