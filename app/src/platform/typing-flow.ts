/** A slow typist takes as long between two letters. */
const PAUSE_MS = 1000;

let lastLetterAt = -Infinity;

/** Notes how the person types in this page. To be called as it begins. */
export function followTyping(): void {
  // Whoever has given a command means the next key for what comes of it.
  const forget = () => (lastLetterAt = -Infinity);
  window.addEventListener('mousedown', forget, true);
  window.addEventListener(
    'keydown',
    ({ key, ctrlKey, metaKey, timeStamp }) => {
      if (ctrlKey || metaKey) forget();
      else if (/^\S$/.test(key)) lastLetterAt = timeStamp;
    },
    true,
  );
}

/** Whether the key belongs to a text that somebody is just writing, whatever has come in its way. */
export function isTypedOn({ timeStamp }: KeyboardEvent): boolean {
  return timeStamp - lastLetterAt < PAUSE_MS;
}
