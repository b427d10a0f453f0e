import { rootURLForServer } from '../config/service-root';
import { isBrowser } from '../platform/current-platform';

/**
 * Stands at the very beginning of a processed body whose remote content shall not load. No stranger
 * can put it there: cleaning a message takes its comments out.
 */
export const REMOTE_CONTENT_BLOCKED_MARKER = '<!--quenby:remote-content-blocked-->';

export function isRemoteContentBlocked(processedBody: unknown): boolean {
  return (
    typeof processedBody === 'string' && processedBody.startsWith(REMOTE_CONTENT_BLOCKED_MARKER)
  );
}

/** What the document of such a message may load: nothing that tells anybody that it is being read. */
export function remoteContentBlockedPolicy(): string {
  const directives = isBrowser()
    ? [
        "default-src 'none'",
        `img-src data: blob: ${location.origin}/packages/ ${hostedAttachments()}`.trim(),
        "style-src 'unsafe-inline'",
        'font-src data:',
      ]
    : [
        "default-src 'none'",
        'img-src data: blob: file: quenby:',
        "style-src 'unsafe-inline' file: quenby:",
        "font-src 'self' data: file: quenby:",
      ];
  return directives.join('; ');
}

/**
 * In the browser build the pictures among the attachments come from there. Whatever else the service has stays closed:
 * other people on it learn when the marks in their mail are asked for.
 */
function hostedAttachments(): string {
  try {
    return new URL(`${rootURLForServer('identity')}/mail/`).href;
  } catch {
    return '';
  }
}
