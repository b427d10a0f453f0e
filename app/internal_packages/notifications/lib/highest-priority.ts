const MARK = 'highest-priority';

/**
 * Marks the banner that is to be seen, now and after every change, before anything is painted.
 *
 * @param speak gets what that banner says, or an empty text
 * @returns what ends it
 */
export function keepHighestMarked(bar: HTMLElement, speak: (text: string) => void): () => void {
  const look = () => {
    markHighest(bar);
    speak(highestIn(bar)?.querySelector('.title')?.textContent.trim() ?? '');
  };
  look();
  const observer = new MutationObserver(look);
  // Classes too: React, which draws the banners, writes them without our mark.
  observer.observe(bar, { childList: true, subtree: true, attributeFilter: ['class'] });
  return () => observer.disconnect();
}

function markHighest(bar: HTMLElement) {
  const highest = highestIn(bar);
  // Touches only what is wrong, since each change calls for another look.
  for (const marked of bar.querySelectorAll(`.${MARK}`)) {
    if (marked !== highest) marked.classList.remove(MARK);
  }
  if (highest && !highest.classList.contains(MARK)) highest.classList.add(MARK);
}

/** The first of equals. */
function highestIn(bar: HTMLElement): HTMLElement | undefined {
  let highest: HTMLElement | undefined;
  let highestPriority = -Infinity;
  for (const banner of bar.querySelectorAll<HTMLElement>('[data-priority]')) {
    const priority = parseInt(banner.dataset.priority!, 10);
    if (!(priority > highestPriority)) continue;
    highest = banner;
    highestPriority = priority;
  }
  return highest;
}
