/*
 * Puts questions about a recurring event to the person through the message box of `dialogBridge`
 * and turns the index of the pressed button into an answer. The dialog for a single operation has
 * three ways out and resolves to a named answer, while the other two questions share
 * `askToContinue` and resolve to a boolean. Nothing here changes an event: the answer is all that
 * comes back.
 */
import { localized } from '../intl';
import { dialogBridge } from '../platform/dialog-bridge';

export type EventOperation = 'move' | 'resize' | 'delete' | 'edit';
export type RecurringAnswer = 'this-occurrence' | 'all-occurrences' | 'cancel';

/**
 * In the same order as the `buttons` below, because the box answers with an index: 1 is the second
 * button and gives 'all-occurrences'. Reordering one list without the other would swap the answers
 * without an error.
 */
const ANSWERS: readonly RecurringAnswer[] = ['this-occurrence', 'all-occurrences', 'cancel'];

/** Does the change concern one date of a series, or all? */
export async function showRecurringEventDialog(
  operation: EventOperation,
  title: string,
): Promise<RecurringAnswer> {
  const [message, detail] = questionFor(operation, title);
  const { response } = await dialogBridge.showMessageBox({
    type: 'question',
    title: localized('Recurring Event'),
    message,
    detail,
    buttons: [localized('This occurrence only'), localized('All occurrences'), localized('Cancel')],
    defaultId: 0,
    cancelId: 2,
  });
  // An index outside the list finds undefined and counts as 'cancel', so an unexpected response
  // never leads to a change.
  return ANSWERS[response] ?? 'cancel';
}

/** "None" looks as if it concerned the date in hand alone. */
export function askToEndSeries(title: string): Promise<boolean> {
  return askToContinue(
    localized('End “%@” with this date?', title),
    localized('Later dates go, earlier ones stay.'),
  );
}

/** Another rhythm counts from the first date on. */
export function askToChangeAllDates(title: string): Promise<boolean> {
  return askToContinue(
    localized('Change all dates of “%@”?', title),
    localized(
      'Past ones, too. To keep them, end the series with “%@” and make a new event.',
      localized('None [repetition]'),
    ),
  );
}

async function askToContinue(message: string, detail: string): Promise<boolean> {
  const { response } = await dialogBridge.showMessageBox({
    type: 'question',
    title: localized('Recurring Event'),
    ...{ message, detail },
    buttons: [localized('Continue'), localized('Cancel')],
    defaultId: 0,
    cancelId: 1,
  });
  // Index 0, the first button, is the only consent; whatever else comes back gives false.
  return response === 0;
}

function questionFor(operation: EventOperation, title: string): [message: string, detail: string] {
  // There is no default on purpose of types: with strict null checks, a new member of
  // `EventOperation` without its case here does not compile.
  switch (operation) {
    case 'move':
      return [
        localized('Move recurring event "%@"?', title),
        localized(
          'This is a recurring event. Do you want to move only this occurrence, or all occurrences in the series?',
        ),
      ];
    case 'resize':
      return [
        localized('Resize recurring event "%@"?', title),
        localized(
          'This is a recurring event. Do you want to resize only this occurrence, or all occurrences in the series?',
        ),
      ];
    case 'delete':
      return [
        localized('Delete recurring event "%@"?', title),
        localized(
          'This is a recurring event. Do you want to delete only this occurrence, or all occurrences in the series?',
        ),
      ];
    case 'edit':
      return [
        localized('Edit recurring event "%@"?', title),
        localized(
          'This is a recurring event. Do you want to edit only this occurrence, or all occurrences in the series?',
        ),
      ];
  }
}
