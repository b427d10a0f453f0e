import { JSDOM } from 'jsdom';
import { vi } from 'vitest';

/** An empty document for stores that need one, beside a `PageInProcess`. It draws each frame at once. */
export function stubDocument(): Document {
  const { document, CustomEvent } = new JSDOM().window;
  vi.stubGlobal('document', document);
  vi.stubGlobal('CustomEvent', CustomEvent);
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => callback());
  return document;
}
