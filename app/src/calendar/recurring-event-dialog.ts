import { localized } from '../intl';
import { dialogBridge } from '../platform/dialog-bridge';

export type EventOperation = 'move' | 'resize' | 'delete' | 'edit';
export type RecurringAnswer = 'this-occurrence' | 'all-occurrences' | 'cancel';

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
  return ANSWERS[response] ?? 'cancel';
}

function questionFor(operation: EventOperation, title: string): [message: string, detail: string] {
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
