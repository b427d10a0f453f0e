/**
 * The browser's back button, and the gesture that telephones have for it, first close what lies open in the
 * client. Each open thing has an entry in the history of the tab, all of them with the same address.
 */
interface OpenThing {
  readonly close: () => void;
}

let open: readonly OpenThing[] = [];
/** How many entries of ours the tab is at. Null where nobody follows its button. */
let entries: number | null = null;
/** The browser takes its time to go back, and tells when it is there. */
let isGoingBack = false;
let timer: ReturnType<typeof setTimeout> | undefined;
let isPageStaying = () => true;

/**
 * To be called when something opens that people want to leave by going back. Returns what tells that it has
 * closed, for whatever reason.
 */
export function closeByGoingBack(close: () => void): () => void {
  const thing = { close };
  open = [...open, thing];
  followSoon();
  return () => {
    open = open.filter(other => other !== thing);
    followSoon();
  };
}

/** @param isStaying false once the page is about to load anew. A step back would keep it from that. */
export function followBackButton(isStaying: () => boolean): void {
  isPageStaying = isStaying;
  // The page may have been loaded again from the entry of something that was open.
  entries = entriesAt(history.state);
  window.addEventListener('popstate', ({ state }) => {
    entries = entriesAt(state);
    if (!isGoingBack) for (const { close } of open.slice(entries).reverse()) close();
    isGoingBack = false;
    followSoon();
  });
  followSoon();
}

const entriesAt = (state: unknown) => (Object(state) as { open?: number }).open ?? 0;

/** One thing often closes for another to open in its place. */
function followSoon() {
  clearTimeout(timer);
  timer = setTimeout(follow);
}

function follow() {
  if (entries === null || isGoingBack || !isPageStaying()) return;
  while (entries < open.length) history.pushState({ open: ++entries }, '');
  if (entries === open.length) return;
  isGoingBack = true;
  history.go(open.length - entries);
}
