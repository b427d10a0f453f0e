import type { ScrollRegion } from 'quenby-component-kit';

/** By then the messages above have their pictures, or somebody is reading. */
const LONGEST_HOLD_MS = 8000;

/**
 * Keeps a message at the top of the view while those above it still get their heights. Returns what ends
 * that; so does whatever the person does.
 */
export function holdAtTop(region: ScrollRegion, entry: HTMLElement): () => void {
  const { viewportEl: viewport, contentEl: content } = region;
  const ending = new AbortController();
  const { signal } = ending;
  const end = () => ending.abort();
  const place = () => [content!.clientHeight, Math.round(region.scrollTop)] as const;
  let [height, scrollTop] = place();

  const observer = new ResizeObserver(() =>
    region.scrollTo(entry, { position: 'Top', done: () => ([height, scrollTop] = place()) }),
  );
  observer.observe(content!);
  // Presses and wheels over a message stay in its frame. Only the view moves.
  viewport!.addEventListener(
    'scroll',
    () => {
      const [newHeight, newScrollTop] = place();
      if (newHeight === height && newScrollTop !== scrollTop) end();
    },
    { signal },
  );
  for (const act of ['pointerdown', 'keydown']) {
    window.addEventListener(act, end, { capture: true, signal });
  }
  const timer = setTimeout(end, LONGEST_HOLD_MS);
  signal.addEventListener('abort', () => {
    clearTimeout(timer);
    observer.disconnect();
  });
  return end;
}
