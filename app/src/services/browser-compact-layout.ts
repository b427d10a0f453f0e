/**
 * Fits the page of the browser build to narrow screens: one pane at a time, and the sidebar as a drawer
 * that slides over it. The chosen layout stays as it is, since the person's other devices share it.
 */
import { Actions } from '../flux/actions';
import { WorkspaceStore } from '../flux/stores/workspace-store';
import { closeByGoingBack } from '../platform/back-button';
import { zoomOfPage } from '../platform/page-zoom';
import { showMail } from './show-mail';

/** Too narrow for two panes: telephones. */
export const COMPACT_QUERY = '(max-width: 767px)';
const DRAWER_QUERY = '(max-width: 1023px)';
/** Tablets held sideways, and most laptops: a fourth column would cut off the lines of many mails. */
const TIGHT_QUERY = '(min-width: 1024px) and (max-width: 1440px)';

/** Every view has its own. */
const DRAWER =
  '.column-RootSidebar, .column-ContactsSidebar, .quenby-calendar .calendar-source-list';
const DRAWER_BUTTON = '.app-bar-nav-toggle';
const FIRST_STOP = '.item.selected, [tabindex="0"], button';

/** Picked there, something is shown beside the drawer, not in its place. */
const PICKS = '.column-ContactsSidebar .item, .mini-month-view .day-grid';
const PICK_IS_SEEN_MS = 120;

/** What the keyboard of a telephone on its side leaves. */
const LOW = 320;

const OPEN = 'qz-drawer-open';

let hasStarted = false;
let hasClosed = () => {};

export function startCompactLayout(): void {
  if (hasStarted) return;
  hasStarted = true;
  followWidth();
  followVisibleHeight();
  keepPressesFromPanesBelow();
  closeAfterPicks();
}

export function isDrawerOpen(): boolean {
  return document.body.classList.contains(OPEN);
}

export function openDrawer(): void {
  if (!WorkspaceStore.isSidebarDrawer()) return;
  while (WorkspaceStore.sheetStack().length > 1) WorkspaceStore.popSheet();
  if (drawer()) {
    showDrawer();
    return;
  }
  // This view has none, so that of the mail is meant.
  const stop = WorkspaceStore.listen(() => {
    stop();
    requestAnimationFrame(() => drawer() && showDrawer());
  });
  showMail();
}

export function closeDrawer(): void {
  if (!isDrawerOpen()) return;
  document.body.classList.remove(OPEN);
  hasClosed();
  drawer()?.removeAttribute('aria-modal');
}

export function toggleDrawer(): void {
  if (isDrawerOpen()) closeDrawer();
  else openDrawer();
}

const drawer = () => document.querySelector(DRAWER);

function showDrawer() {
  document.body.classList.add(OPEN);
  hasClosed = closeByGoingBack(closeDrawer);
  requestAnimationFrame(() => {
    if (!isDrawerOpen()) return;
    const element = drawer();
    element?.setAttribute('aria-modal', 'true');
    element?.querySelector<HTMLElement>(FIRST_STOP)?.focus({ preventScroll: true });
  });
}

function followWidth() {
  const queries = [COMPACT_QUERY, DRAWER_QUERY, TIGHT_QUERY].map(query => matchMedia(query));
  const [compact, narrow, tight] = queries as [MediaQueryList, MediaQueryList, MediaQueryList];
  const apply = () => {
    document.body.classList.toggle('qz-compact', compact.matches);
    document.body.classList.toggle('qz-drawer', narrow.matches);
    if (!narrow.matches) closeDrawer();
    WorkspaceStore.setResponsiveLayout({
      compact: compact.matches,
      sidebarDrawer: narrow.matches,
      tight: tight.matches,
    });
  };
  for (const query of queries) query.addEventListener('change', apply);
  apply();
}

/** The keyboard of a telephone lies over the page without making it any smaller. */
function followVisibleHeight() {
  const viewport = window.visualViewport;
  const measure = () => {
    const scale = viewport?.scale ?? 1;
    // Two fingers that enlarge the page hide a part of it, too, and move it about.
    const height = (viewport?.height ?? innerHeight) * scale;
    const top = scale > 1 ? 0 : (viewport?.offsetTop ?? 0);
    const { style, clientHeight } = document.documentElement;
    const zoom = zoomOfPage();
    const below = Math.max(0, clientHeight - top - height);
    style.setProperty('--qz-keyboard-height', `${Math.round(below / zoom)}px`);
    style.setProperty('--qz-vv-height', `${Math.round(height / zoom)}px`);
    style.setProperty('--qz-vv-top', `${Math.round(top / zoom)}px`);
    document.body.classList.toggle('qz-low', height / zoom < LOW);
    document.body.classList.toggle('qz-enlarged', scale > 1);
  };
  for (const change of ['resize', 'scroll']) viewport?.addEventListener(change, measure);
  window.addEventListener('resize', measure);
  measure();
}

/** What is dimmed takes no input. A press there only closes the drawer, as Escape does. */
function keepPressesFromPanesBelow() {
  const guard = (event: Event) => {
    if (!isDrawerOpen()) return;
    const target = event.target as Element;
    // Menus and questions that were opened from the drawer lie above it.
    if (!target.closest('#app')) return;
    if (drawer()?.contains(target) || target.closest(DRAWER_BUTTON)) return;
    event.stopPropagation();
    // A finger whose touch is refused never clicks.
    if (event.type !== 'touchstart') event.preventDefault();
    if (event.type === 'click') closeDrawer();
  };
  for (const press of ['pointerdown', 'mousedown', 'touchstart', 'click']) {
    document.addEventListener(press, guard, { capture: true, passive: false });
  }
  document.addEventListener(
    'keydown',
    event => {
      if (event.key !== 'Escape' || !isDrawerOpen()) return;
      event.preventDefault();
      event.stopPropagation();
      closeDrawer();
    },
    true,
  );
}

function closeAfterPicks() {
  Actions.focusMailboxPerspective.listen(closeDrawer);
  Actions.focusDefaultMailboxPerspectiveForAccounts.listen(closeDrawer);
  let rootSheet = WorkspaceStore.rootSheet();
  WorkspaceStore.listen(() => {
    const isElsewhere = rootSheet !== WorkspaceStore.rootSheet();
    if (isElsewhere || WorkspaceStore.sheetStack().length > 1) closeDrawer();
    rootSheet = WorkspaceStore.rootSheet();
  });
  document.addEventListener('click', ({ target }) => {
    if (isDrawerOpen() && (target as Element).closest(PICKS)) {
      setTimeout(closeDrawer, PICK_IS_SEEN_MS);
    }
  });
}
