/*
 * Keeps the stack of sheets, the layout mode and the hidden columns of one window. Actions and
 * menu commands change them, and listeners are told by a trigger. In the list layout the stack
 * follows the focus: an opened conversation pushes its sheet, and closing either one closes the
 * other. The preferred mode and the hidden columns are kept in the settings, while the page's
 * width can override both without changing what was stored. Sheets have to be defined before focus
 * or selection can use them.
 */
import { hub } from '../../global/hub';
import { QuenbyStore } from '../../global/quenby-store';
import { webFrameBridge } from '../../platform/web-frame-bridge';
import type { Location } from '../../registries/component-registry';
import { debounced } from '../../utils/debounce';
import type { Disposable } from '../../utils/disposable';
import { Actions } from '../actions';
import type { Model } from '../models/model';
import {
  CHOSEN_MODES,
  createSheet,
  modeFor,
  type ColumnLocation,
  type ColumnNames,
  type LayoutMode,
  type Sheet,
  type SheetOptions,
} from './workspace/sheets';

/** In the list layout an open item has a sheet of its own. */
const SHEET_OF_COLLECTION: Readonly<Record<string, string>> = { thread: 'Thread', file: 'File' };

/**
 * Long enough to gather the definitions made in one go into a single trigger.
 */
const ANNOUNCE_DEFINITIONS_AFTER_MS = 1;

/** Whether the person wants the column beside the conversation also where there is little room. */
const ASIDE_IN_TIGHT = 'core.workspace.asideInTightWindow';

/**
 * What the page reports about its width. It overrides the person's choices for the time being and
 * is not stored.
 */
interface ResponsiveLayout {
  /** Too narrow for more than one pane. */
  readonly compact: boolean;
  /** The sidebar slides over the others instead of standing beside them. */
  readonly sidebarDrawer: boolean;
  /** Four columns would leave none of them enough: what stands beside the conversation waits to be asked for. */
  readonly tight?: boolean;
}

/** How this window is laid out: which sheets lie on top of each other, and which columns they show. */
class WorkspaceStoreClass extends QuenbyStore {
  /**
   * Filled by defineSheet with one object for each name, so that sheets naming the same column
   * share it and it can be compared by identity.
   */
  readonly Location: Record<string, ColumnLocation> = {};
  readonly Sheet: Record<string, Sheet> = {};
  /**
   * Root first, visible sheet last; empty until a root sheet is selected. It is replaced and not
   * changed in place, so an array handed out by sheetStack() stays as it was.
   */
  private stack: readonly Sheet[] = [];
  /**
   * What the person chose, which can differ from layoutMode() on a compact page or with a root
   * sheet that lacks this mode.
   */
  private preferredMode: LayoutMode;
  /**
   * By location id. An entry means hidden, and the whole record is what the settings store.
   */
  private hidden: Readonly<Record<string, Location>>;
  private responsive: ResponsiveLayout = { compact: false, sidebarDrawer: false, tight: false };
  /** While the page is tight. */
  private isAsideWanted: boolean;
  private commands: Disposable | null = null;
  private readonly triggerSoon = debounced(ANNOUNCE_DEFINITIONS_AFTER_MS, () => this.trigger());

  constructor() {
    super();
    this.hidden = AppEnv.config.get('core.workspace.hiddenLocations') ?? {};
    // Has to be set before registerCommands, which builds the names of the commands from it.
    this.preferredMode = AppEnv.config.get('core.workspace.mode');
    this.isAsideWanted = AppEnv.config.get(ASIDE_IN_TIGHT) === true;
    this.defineCoreSheets();
    this.listenTo(Actions.selectRootSheet, this.selectRootSheet);
    this.listenTo(Actions.setFocus, this.followFocus);
    this.listenTo(Actions.toggleWorkspaceLocationHidden, this.toggleLocationHidden);
    this.listenTo(Actions.popSheet, this.popSheet);
    this.listenTo(Actions.popToRootSheet, this.popToRootSheet);
    this.listenTo(Actions.pushSheet, this.pushSheet);
    this.followZoom();
    if (AppEnv.isMainWindow()) this.registerCommands();
  }

  layoutMode(): LayoutMode {
    // A compact page asks for the list whatever is preferred: with "split" chosen, the Threads
    // sheet is shown as "list", and "split" returns when the page widens.
    return modeFor(this.rootSheet(), this.responsive.compact ? 'list' : this.preferredMode);
  }

  preferredLayoutMode(): LayoutMode {
    return this.preferredMode;
  }

  topSheet(): Sheet | undefined {
    return this.stack.at(-1);
  }

  rootSheet(): Sheet | undefined {
    return this.stack[0];
  }

  sheetStack(): readonly Sheet[] {
    return this.stack;
  }

  hiddenLocations(): Location[] {
    return Object.values(this.hidden);
  }

  isLocationHidden(location: Location | null | undefined): boolean {
    if (!location) return false;
    // The order matters: a drawer and a tight aside are decided by the page's width, before the
    // stored record is asked.
    if (location.id === 'RootSidebar' && this.responsive.sidebarDrawer) return false;
    if (this.isTightAside(location)) return !this.isAsideWanted;
    return location.id in this.hidden;
  }

  isCompactLayout(): boolean {
    return this.responsive.compact;
  }

  isSidebarDrawer(): boolean {
    return this.responsive.sidebarDrawer;
  }

  /** Several in a row make one notice. */
  defineSheet(id: string, options: SheetOptions = {}, columns: ColumnNames = {}): void {
    const sheet = createSheet(
      id,
      options,
      columns,
      name => (this.Location[name] ??= { id: name, Toolbar: { id: `${name}:Toolbar` } }),
    );
    this.Sheet[id] = sheet;
    // The first root sheet that is not silent fills an empty window; later ones wait for
    // selectRootSheet. This triggers at once, apart from the delayed notice below.
    if (sheet.root && !this.rootSheet() && !options.silent) this.selectRootSheet(sheet);
    this.triggerSoon();
  }

  undefineSheet(id: string): void {
    // The stack is left alone, so a sheet that is open stays there until it is popped or replaced.
    delete this.Sheet[id];
    this.triggerSoon();
  }

  pushSheet(sheet: Sheet): void {
    this.replaceStack([...this.stack, sheet]);
  }

  popSheet(): void {
    // Remembered before the pop, since afterwards another sheet is on top.
    const top = this.topSheet();
    if (this.stack.length > 1) this.replaceStack(this.stack.slice(0, -1));
    // Comes after the pop on purpose. followFocus hears this as well, and would call popSheet
    // again if Thread were still on top.
    if (top && top === this.Sheet.Thread) Actions.setFocus({ collection: 'thread', item: null });
  }

  popToRootSheet(): void {
    if (this.stack.length > 1) this.replaceStack(this.stack.slice(0, 1));
  }

  /** For pages whose width is not theirs to choose. */
  setResponsiveLayout({ compact, sidebarDrawer, tight = false }: ResponsiveLayout): void {
    const former = this.responsive;
    const isSame = former.compact === compact && former.sidebarDrawer === sidebarDrawer;
    if (isSame && former.tight === tight) return;
    this.responsive = { compact, sidebarDrawer, tight };
    const { Thread } = this.Sheet;
    // Without a change of compact no sheet has to move, and a window without a Thread sheet has
    // none to move.
    if (former.compact === compact || !Thread) {
      this.trigger();
      return;
    }
    const thread = hub().FocusedContentStore.focused('thread');
    // The conversation has its place beside the list again.
    if (!compact && this.layoutMode() !== 'list') {
      // Takes Thread out at any depth: Threads, Thread, Preferences becomes Threads, Preferences.
      // The focus stays, so the conversation appears in its column. Where list is preferred, the
      // sheet is still needed and remains.
      this.stack = this.stack.filter(sheet => sheet !== Thread);
    }
    this.trigger();
    if (compact && thread && this.rootSheet() === this.Sheet.Threads) {
      // Focusing the same conversation again lets followFocus push its sheet, now that the mode is
      // list. If the sheet is on top already, nothing is pushed.
      Actions.setFocus({ collection: 'thread', item: thread });
    }
  }

  private selectRootSheet(sheet: Sheet) {
    const problem = !sheet
      ? 'is not a valid sheet.'
      : !sheet.root && 'is not registered as a root sheet.';
    if (problem) throw new Error(`Actions.selectRootSheet - ${sheet} ${problem}`);
    // Sheets above the former root are dropped with it.
    this.replaceStack([sheet]);
  }

  private toggleLocationHidden(location: Location) {
    if (!location?.id) {
      throw new Error('Actions.toggleWorkspaceLocationHidden - pass a WorkspaceStore.Location');
    }
    // In a tight window the toggle changes a wish of its own, so the choice made for wide windows
    // survives.
    if (this.isTightAside(location)) {
      this.isAsideWanted = !this.isAsideWanted;
      AppEnv.config.set(ASIDE_IN_TIGHT, this.isAsideWanted);
      this.trigger();
      return;
    }
    // Picks out the entry, undefined if the column is visible, and leaves the others. With
    // RootSidebar and ThreadList hidden, toggling ThreadList stores RootSidebar alone; toggling it
    // again adds it back.
    const { [location.id]: hidden, ...others } = this.hidden;
    this.hidden = hidden ? others : { ...others, [location.id]: location };
    AppEnv.config.set('core.workspace.hiddenLocations', this.hidden);
    this.trigger();
  }

  private isTightAside({ id }: Location): boolean {
    return id === 'MessageListSidebar' && this.responsive.tight === true;
  }

  private followFocus({ collection, item }: { collection: string; item: Model | null }) {
    const sheet = this.Sheet[SHEET_OF_COLLECTION[collection] ?? ''];
    // In the split layouts the item has a column in the root sheet, so the stack does not follow
    // the focus. Collections without a sheet in this window are ignored, too.
    if (!sheet || this.layoutMode() !== 'list') return;
    const isOnTop = this.topSheet() === sheet;
    if (item && !isOnTop) this.pushSheet(sheet);
    if (!item && isOnTop) this.popSheet();
  }

  private selectLayoutMode(mode: LayoutMode) {
    if (mode === this.preferredMode) return;
    // Cleared while the former mode still holds, so that leaving the list layout closes the Thread
    // sheet through followFocus.
    Actions.setFocus({ collection: 'thread', item: null });
    Actions.setCursorPosition({ collection: 'thread', item: null });
    this.preferredMode = mode;
    AppEnv.config.set('core.workspace.mode', mode);
    // After the new mode is set, because the names say which mode is on.
    this.registerCommands();
    this.popToRootSheet();
    this.trigger();
  }

  /** A menu shows the commands that somebody handles: one for each mode, checked for this one. */
  private registerCommands() {
    // Otherwise the former names would stay beside the new ones, and a menu would offer both "on"
    // and "off" for a mode.
    this.commands?.dispose();
    const modeCommands = CHOSEN_MODES.map(mode => [
      `navigation:${mode}-mode-${mode === this.preferredMode ? 'on' : 'off'}`,
      () => this.selectLayoutMode(mode),
    ]);
    this.commands = AppEnv.commands.add(document.body, {
      'core:pop-sheet': event => {
        // What lies below the sheet has its turn with the next press.
        if (this.stack.length > 1) event.stopImmediatePropagation();
        this.popSheet();
      },
      ...Object.fromEntries(modeCommands),
    });
  }

  private defineCoreSheets() {
    this.defineSheet('Global');
    // Other windows get no root sheet here; they have to define one of their own.
    if (!AppEnv.isMainWindow()) return;
    // Being the first root sheet, this one is selected as soon as it is defined.
    this.defineSheet(
      'Threads',
      { root: true },
      {
        list: ['RootSidebar', 'ThreadList'],
        split: ['RootSidebar', 'ThreadList', 'MessageList', 'MessageListSidebar'],
        splitVertical: ['RootSidebar', 'ThreadList', 'MessageListSidebar'],
      },
    );
    this.defineSheet('Thread', {}, { list: ['MessageList', 'MessageListSidebar'] });
  }

  private followZoom() {
    const applyZoom = () => {
      const isSetup = AppEnv.getWindowType() === 'onboarding';
      const factor = isSetup ? 1 : AppEnv.config.get('core.workspace.interfaceZoom');
      // A setting that is missing, zero or no number leaves the zoom as it is. The setup window
      // ignores the setting and uses 1.
      if (factor && typeof factor === 'number') webFrameBridge.setZoomFactor(factor);
    };
    // Equal limits switch off zooming by pinching, so the setting alone decides the size.
    webFrameBridge.setVisualZoomLevelLimits(1, 1);
    AppEnv.config.observe('core.workspace.interfaceZoom', applyZoom);
    // The spare window may become the one for account setup.
    if (AppEnv.isEmptyWindow()) AppEnv.onWindowPropsReceived(applyZoom);
  }

  /**
   * For changes of the stack that should be announced at once. setResponsiveLayout sets the stack
   * itself, since it triggers anyway and would otherwise do so twice.
   */
  private replaceStack(stack: readonly Sheet[]) {
    this.stack = stack;
    this.trigger();
  }
}

export const WorkspaceStore = new WorkspaceStoreClass();
