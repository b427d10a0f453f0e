import { Platform } from 'quenby-exports';

/**
 * Pictures may come while somebody reads on below them, or answers, and few say how high they will be. What is
 * in view stays where it is, and above all what is being written.
 *
 * @param fit makes the frame as high as its message
 */
export function holdBelowPictures(frame: HTMLIFrameElement, fit: () => void): ResizeObserver {
  const doc = frame.contentDocument!;
  const sizes = new ResizeObserver(entries => {
    const images = entries.map(({ target }) => target as HTMLImageElement);
    const come = images.filter(({ naturalWidth }) => naturalWidth > 0);
    for (const image of come) sizes.unobserve(image);
    const view = frame.closest('.scroll-region-content');
    if (!view) return;
    const { top, bottom } = view.getBoundingClientRect();
    // The browser itself sees to what lies below the whole frame.
    if (frame.getBoundingClientRect().bottom <= top) return;
    const writing = view.querySelector(':is(input, textarea, [contenteditable]):focus');
    const place = writing?.getBoundingClientRect().top ?? top;
    const line = place < bottom ? Math.max(place, top) : top;
    const isAbove = (image: Element) =>
      Platform.drawnInWindow(frame, image.getBoundingClientRect()).top < line;
    const above = come.filter(isAbove);
    if (above.length === 0) return;
    const growth = heightThrough(above, doc.documentElement);
    fit();
    view.scrollTop += growth;
  });
  for (const image of doc.images) if (!image.complete) sizes.observe(image);
  return sizes;
}

/** Two beside each other make the message as high as one. */
function heightThrough(images: readonly HTMLImageElement[], root: HTMLElement): number {
  const height = root.offsetHeight;
  const styles = images.map(({ style }) => style.cssText);
  for (const { style } of images) {
    for (const side of ['width', 'height']) style.setProperty(side, '0', 'important');
  }
  const before = root.offsetHeight;
  for (const [index, { style }] of images.entries()) style.cssText = styles[index]!;
  return height - before;
}
