import { map } from 'rxjs';
import type { Account } from '../flux/models/account';
import { Categories } from '../flux/observables/categories';
import { localized } from '../intl';
import { Template } from './template';

const { None, Enum, InputString } = Template.Type;

/** What every account offers. */
export const ActionTemplates: readonly Template[] = [
  new Template('markAsRead', None, { name: localized('Mark as Read') }),
  new Template('moveToTrash', None, { name: localized('Move to Trash') }),
  new Template('star', None, { name: localized('Star') }),
  new Template('forward', InputString, { name: localized('Forward'), valueLabel: 'to:' }),
  new Template('stopProcessing', None, { name: localized('Stop processing more rules') }),
];

/** The first of them is offered for a new action. */
export function ActionTemplatesForAccount(account: Account | null | undefined): Template[] {
  if (!account) return [];
  const values = choicesOf(account);
  if (!account.usesLabels()) {
    const name = localized('Move Message');
    const move = new Template('changeFolder', Enum, { name, valueLabel: 'to folder:', values });
    return [...ActionTemplates, move];
  }
  return [
    new Template('moveToLabel', Enum, { name: localized('Move to Label'), values }),
    new Template('applyLabel', Enum, { name: localized('Apply Label'), values }),
    new Template('archive', None, { name: localized('Archive') }),
    new Template('markAsImportant', None, { name: localized('Mark as Important') }),
    ...ActionTemplates,
  ];
}

/** Where mail can go, as the account has it at the time. */
function choicesOf(account: Account) {
  return Categories.forAccount(account)
    .sort()
    .categoryFilter(category => !category.isLockedCategory())
    .pipe(
      map(categories =>
        categories.map(({ shownName, role, id }) => ({ name: shownName || role, value: id })),
      ),
    );
}
