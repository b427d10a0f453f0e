import { useEffect } from 'react';
import { appBridge, isBrowser } from '../platform';
import { tellApplication } from '../platform/application-requests';
import { mayDiscardChanges } from './discarded-changes';

/** How many forms of this window hold something that was typed and not saved. */
let count = 0;
let isDiscarded = false;
let asking: Promise<boolean> | null = null;

export const hasUnsavedForm = () => count > 0;

/** Has the person asked before the form goes with its window or with the program. */
export function useUnsavedForm(isUnsaved: boolean): void {
  useEffect(() => {
    if (!isUnsaved) return undefined;
    isDiscarded = false;
    changeCount(1);
    return () => changeCount(-1);
  }, [isUnsaved]);
}

function changeCount(change: number) {
  const hadForm = hasUnsavedForm();
  count += change;
  if (hadForm !== hasUnsavedForm()) tellOfForm(hasUnsavedForm());
}

/** Only the main process knows of all windows when the program is to end. */
function tellOfForm(isUnsaved: boolean) {
  if (!isBrowser()) tellApplication('application:unsaved-form', isUnsaved);
}

/** Whether this window may go. Otherwise calls back when the person agrees; if not, the window stays. */
export function mayFormsGo(whenDiscarded: () => void): boolean {
  // Who quits the program has been asked already.
  if (!hasUnsavedForm() || isDiscarded || appBridge.isApplicationQuitting()) return true;
  asking ??= mayDiscardChanges().finally(() => (asking = null));
  void asking.then(mayDiscard => {
    if (!mayDiscard) return;
    isDiscarded = true;
    tellOfForm(false);
    whenDiscarded();
  });
  return false;
}
