import { DOMUtils, isRTL, localized, type Contact } from 'quenby-exports';

export interface PrintRequest {
  readonly subject: string;
  readonly account: { readonly name: string; readonly email: string };
  readonly participants: readonly Pick<Contact, 'name' | 'email'>[];
  /** The client's style sheets as markup. */
  readonly styleTags: string;
  /** The markup of the conversation view. Its messages lie in frames, which come out empty. */
  readonly htmlContent: string;
  /** What these show, as JSON. */
  readonly printMessages: string;
}

/** Remote pictures load as they do in the window; the page's script sees to those that are blocked. */
const POLICY = [
  'default-src * quenby:',
  "frame-src 'none'",
  "script-src 'self'",
  "style-src * 'unsafe-inline' quenby:",
  'img-src * data: quenby: file:',
  "object-src 'none'",
  "media-src 'none'",
  "manifest-src 'none'",
].join('; ');

const escaped = (text: string | undefined) => DOMUtils.escapeHTMLCharacters(text ?? '');
const person = ({ name, email }: { readonly name?: string; readonly email: string }) =>
  `<bdi>${escaped(name)} &lt;${escaped(email)}&gt;</bdi>`;

export function pageOf(request: PrintRequest): string {
  const { subject, account, participants, styleTags, htmlContent } = request;
  const items = participants.map(each => `<li class="participant">${person(each)}</li>`);
  return `<!doctype html>
<html dir="${isRTL ? 'rtl' : 'ltr'}">
  <head>
    <meta http-equiv="Content-Security-Policy" content="${POLICY}">
    <meta charset="utf-8">
    <meta http-equiv="x-dns-prefetch-control" content="off">
    <link rel="icon" href="/window-icon">
    <link rel="stylesheet" href="/fonts/inter.css">
    ${styleTags}
    <link rel="stylesheet" href="/packages/print/static/print-styles.css">
  </head>
  <body>
    <div id="print-header">
      <div id="print-note" hidden>
        ${escaped(localized('One or more messages in this thread were collapsed and will not be printed.'))}
        ${escaped(localized('To print these messages, expand them in the main window.'))}
      </div>
      <div class="print-controls">
        <button id="close-button">${escaped(localized('Close'))}</button>
        <button id="print-button">${escaped(localized('Print'))}</button>
        <button id="print-pdf-button">${escaped(localized('Save as PDF'))}</button>
        <div class="logo-wrapper"><span class="account">${person(account)}</span></div>
      </div>
    </div>
    <div id="print-header-spacing"></div>
    <h1 class="print-subject" dir="auto">${escaped(subject)}</h1>
    <ul class="print-participants">${items.join('')}</ul>
    ${htmlContent}
    <script src="print.messages.js"></script>
    <script src="/packages/print/static/print.js"></script>
  </body>
</html>`;
}
