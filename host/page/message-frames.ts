import { guardDocument } from './guarded-document';

/**
 * Guards the documents that the page writes into frames of its own, above all messages: strangers
 * wrote them, and they run no script that could do it.
 */
export function guardFramesOf(page: Document) {
  // A new frame without an address fires this at once, before anybody can write into it.
  page.addEventListener(
    'load',
    event => {
      const frame = event.target as Partial<HTMLIFrameElement>;
      if (frame.contentDocument) guardFrame(frame as HTMLIFrameElement);
    },
    { capture: true },
  );
}

const rewrites = new MutationObserver(records => {
  for (const { target } of records) {
    const written = target as Document;
    if (written.defaultView) guardWritten(written);
  }
});

function guardFrame(frame: HTMLIFrameElement) {
  const written = frame.contentDocument!;
  guardWritten(written);
  // Writing a document anew takes all listeners off it, but not this observer.
  rewrites.observe(written, { childList: true });
}

function guardWritten(written: Document) {
  guardDocument(written);
  written.defaultView!.addEventListener('keydown', offerToKeymaps, { capture: true });
}

/**
 * The keymaps listen in the page around the frame, and the frame passes on plain keys only. Those
 * with a modifier are repeated here, as long as the frame has the focus.
 */
function offerToKeymaps(event: KeyboardEvent) {
  if (!event.ctrlKey && !event.altKey && !event.metaKey) return;
  const frame = (event.currentTarget as Window).frameElement!;
  const { key, code, location, ctrlKey, shiftKey, altKey, metaKey, repeat, keyCode, which } = event;
  const copy = new KeyboardEvent(event.type, {
    key,
    code,
    location,
    ctrlKey,
    shiftKey,
    altKey,
    metaKey,
    repeat,
    keyCode,
    which,
    bubbles: true,
    cancelable: true,
  });
  if (!frame.dispatchEvent(copy)) event.preventDefault();
}
