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
  const [verb, word] = wordsFor(operation);
  const { response } = await dialogBridge.showMessageBox({
    type: 'question',
    title: localized('Recurring Event'),
    message: localized('%1$@ recurring event "%2$@"?', verb, title),
    detail: localized(
      'This is a recurring event. Do you want to %1$@ only this occurrence, or all occurrences in the series?',
      word,
    ),
    buttons: [localized('This occurrence only'), localized('All occurrences'), localized('Cancel')],
    defaultId: 0,
    cancelId: 2,
  });
  return ANSWERS[response] ?? 'cancel';
}

function wordsFor(operation: EventOperation): [verb: string, word: string] {
  switch (operation) {
    case 'move':
      return [localized('Move'), localized('move')];
    case 'resize':
      return [localized('Resize'), localized('resize')];
    case 'delete':
      return [localized('Delete'), localized('delete')];
    case 'edit':
      return [localized('Edit'), localized('edit')];
  }
}
