import { DOUBLE_CLICK_MS, isSamePlace, type Place } from './double-clicks';

/**
 * Waits for the answer to a question in a window of its own. Of a double click there, the second half goes to this
 * window, and would press whatever lies below the dialog, such as "Trash".
 */
export async function answered<Answer>(question: Promise<Answer>): Promise<Answer> {
  try {
    return await question;
  } finally {
    dropSecondHalf();
  }
}

function dropSecondHalf(): void {
  const end = new AbortController();
  const options = { capture: true, signal: end.signal };
  // The page hears where the pointer is as soon as the dialog has gone from above it.
  let place: Place | undefined;
  window.addEventListener('pointermove', event => (place ??= event), options);
  window.addEventListener(
    'click',
    event => {
      end.abort();
      if (event.detail === 0 || !isSamePlace(place ?? event, event)) return;
      event.stopImmediatePropagation();
      event.preventDefault();
    },
    options,
  );
  setTimeout(() => end.abort(), DOUBLE_CLICK_MS);
}
