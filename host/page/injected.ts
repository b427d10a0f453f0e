/**
 * Runs in every frame of every window before the page's own scripts. Only the top frame of our own
 * origin gets the host; a message frame must never see it.
 */
import { PAGE_ORIGIN } from '../page-origin';
import { createPageHost } from './page-host';
import { guardDocument } from './guarded-document';
import { guardFramesOf } from './message-frames';

if (window === window.top && location.origin === PAGE_ORIGIN && !('quenbyHost' in window)) {
  Object.defineProperty(window, 'quenbyHost', { value: createPageHost() });
  guardDocument(document);
  guardFramesOf(document);
}
