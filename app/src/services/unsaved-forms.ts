import { useEffect } from 'react';
import { appBridge, isBrowser } from '../platform';
import { tellApplication } from '../platform/application-requests';
import { mayDiscardChanges } from './discarded-changes';
import { markUnsavedForm } from './unsaved-form-mark';

/** How many forms of this window hold something that was typed and not saved. */
let count = 0;
let isDiscarded = false;
let asking: Promise<boolean> | null = null;

export const hasUnsavedForm = () => count > 0;

/** Has the person asked before the form goes with its window or with the program. */
export function useUnsavedForm(isUnsaved: boolean): void {
  useEffect(() => (isUnsaved ? holdUnsavedForm() : undefined), [isUnsaved]);
}

/** Gives what to call when the form is saved or given up. */
function holdUnsavedForm(): () => void {
  isDiscarded = false;
  changeCount(1);
  return () => changeCount(-1);
}

/**
 * What somebody has typed into a form that goes from the page while they look something up elsewhere, such as in
 * their mail. It is there again when they come back.
 */
export class TypedForm<Typed> {
  private typed: Typed | undefined;
  private release: (() => void) | undefined;

  /** Undefined when nothing is unsaved. */
  get(): Typed | undefined {
    return this.typed;
  }

  keep(typed: Typed | undefined): void {
    this.typed = typed;
    if (typed === undefined) {
      this.release?.();
      this.release = undefined;
    } else {
      this.release ??= holdUnsavedForm();
    }
  }
}

function changeCount(change: number) {
  const hadForm = hasUnsavedForm();
  count += change;
  if (hadForm !== hasUnsavedForm()) tellOfForm(hasUnsavedForm());
}

/** Only the main process knows of all windows when the program is to end, and another tab can take over from this. */
function tellOfForm(isUnsaved: boolean) {
  if (isBrowser()) markUnsavedForm(isUnsaved);
  else tellApplication('application:unsaved-form', isUnsaved);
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
