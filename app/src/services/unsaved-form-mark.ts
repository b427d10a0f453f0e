/**
 * Held while this page has a form with something typed in it. The browser's other tabs can ask for it also while
 * this one is busy or asleep.
 */
const LOCK = 'quenby-unsaved-form';

let release: (() => void) | undefined;

export function markUnsavedForm(isUnsaved: boolean): void {
  release?.();
  release = undefined;
  if (!isUnsaved) return;
  const end = new Promise<void>(resolve => (release = resolve));
  void navigator.locks?.request(LOCK, { mode: 'shared' }, () => end);
}

/** Whether one of the browser's tabs has such a form. */
export async function hasTabUnsavedForm(): Promise<boolean> {
  const { held = [] } = await navigator.locks.query();
  return held.some(({ name }) => name === LOCK);
}
