import { layOutMessages, type PrintedMessages } from './laid-out-messages';

export interface PrintedView {
  readonly title: string;
  /** Its markup, in which the frames of messages are empty. */
  readonly html: string;
  readonly messages: PrintedMessages;
}

/** Whatever the theme: paper is white. */
const STYLE = `
.message-toolbar-container, .footer-reply-area, .hover-actions, .sidebar-view-switcher,
.find-in-thread, .message-icons-wrap { display: none !important; }
.message-list-region, .message-list, .messages-wrap { height: auto; opacity: 1; }
@media print {
  body { background: white !important; color: black !important; }
  body * { background-color: transparent !important; color: inherit !important; }
}`;

const FRAME_STYLE = 'position: fixed; right: 0; bottom: 0; width: 0; height: 0; border: 0;';
const BLACK = 'html, body { color: black !important; }';

const BEFORE_DIALOG_MS = 300;
const AFTER_PRINTING_MS = 1000;
/** Some browsers never say that they have printed. */
const LONGEST_PRINTING_MS = 60_000;

/** Prints from within a page, for want of further windows: in a frame that nobody sees. */
export async function printInPage({ title, html, messages }: PrintedView): Promise<void> {
  const frame = document.createElement('iframe');
  frame.setAttribute('aria-hidden', 'true');
  frame.style.cssText = FRAME_STYLE;
  document.body.append(frame);
  const { contentDocument: page, contentWindow: view } = frame;
  if (!page || !view) {
    frame.remove();
    console.warn('[print] iframe document unavailable');
    return;
  }
  const sheets = [...document.querySelectorAll('link[rel="stylesheet"], style')];
  const styles = sheets.map(({ outerHTML }) => outerHTML).join('\n');
  page.open();
  page.write(`<!doctype html><html><head><meta charset="utf-8"><title></title>
${styles}<style>${STYLE}</style></head><body>${html}</body></html>`);
  page.close();
  page.title = title;
  const removeSoon = () => setTimeout(() => frame.remove(), AFTER_PRINTING_MS);
  view.addEventListener('afterprint', removeSoon);

  await layOutMessages(page, messages, BLACK);
  setTimeout(() => {
    try {
      view.focus();
      view.print();
    } catch (error) {
      console.warn('[print] failed:', error);
    }
    setTimeout(removeSoon, LONGEST_PRINTING_MS);
  }, BEFORE_DIALOG_MS);
}
