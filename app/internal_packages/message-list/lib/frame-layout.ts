const FRAME_HEIGHT = /(?<![\w.])[\d.]+[dls]?vh\b/gi;

/**
 * The frame is as high as its message. One that makes itself as high as the frame, and adds a margin,
 * would lose its end however high the frame becomes.
 */
export function forgetFrameHeight(wrapper: Element): void {
  for (const element of wrapper.querySelectorAll('[style*="vh" i]')) {
    element.setAttribute('style', element.getAttribute('style')!.replace(FRAME_HEIGHT, 'auto'));
  }
  for (const sheet of wrapper.querySelectorAll('style')) {
    const rules = sheet.textContent;
    if (rules.search(FRAME_HEIGHT) >= 0) sheet.textContent = rules.replace(FRAME_HEIGHT, 'auto');
  }
}

/** One can only scroll to where the lines of the document end, so it runs the way its message begins. */
export function followDirection(wrapper: Element): void {
  const { ownerDocument: doc } = wrapper;
  const texts = doc.createTreeWalker(wrapper, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { nodeValue, parentElement } = texts.currentNode;
    if (!nodeValue!.trim() || parentElement!.localName === 'style') continue;
    doc.documentElement.dir = getComputedStyle(parentElement!).direction;
    return;
  }
}
