/**
 * Runs in every frame of every window before the page's own scripts. Only the top frame of our own
 * origin gets the host; a message frame must never see it.
 */
import { PAGE_ORIGIN } from '../page-origin';
import { createPageHost } from './page-host';
import { guardDocument } from './guarded-document';
import { guardFramesOf } from './message-frames';
import { standInForFrame } from './window-frame';

if (window === window.top && location.origin === PAGE_ORIGIN && !('quenbyHost' in window)) {
  const host = createPageHost();
  Object.defineProperty(window, 'quenbyHost', { value: host });
  guardDocument(document);
  guardFramesOf(document);
  standInForFrame(host);
}
