import { mayDiscardChanges } from 'quenby-exports';

let isUnsaved = false;

/** Whether the form holds something that the person has typed and not saved. */
export const isFormUnsaved = () => isUnsaved;

export function noteFormUnsaved(value: boolean): void {
  isUnsaved = value;
}

/** Whether the form may go, for whatever takes its place. */
export const mayLeaveForm = async () => !isUnsaved || mayDiscardChanges();
