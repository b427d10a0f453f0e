/*
 * Offers the places that conversations can be moved to and queues the tasks that move them.
 * targetsAmong decides what the menu lists, from the account's categories and the current
 * perspective. An existing target is moved to at once; a new one has to be made on the server
 * first, while the popover is already closed.
 */
import {
  Actions,
  ChangeLabelsTask,
  Folder,
  FocusedPerspectiveStore,
  Label,
  TaskFactory,
  localized,
  type Category,
} from 'quenby-exports';
import { createCategory } from './create-category';
import { PickerIcon, PickerMenu, type PickerProps } from './picker-menu';

/** Moves conversations into another folder. With labels, the chosen one takes the place of all others. */
export function MovePickerPopover({ threads, account }: PickerProps) {
  // Kept from rendering, so a move that waits for a new folder still names the perspective it was
  // started from.
  const from = FocusedPerspectiveStore.current();
  const close = () => {
    Actions.popSheet();
    Actions.closePopover();
  };
  const create = async (name: string) => {
    const category = await createCategory(name, account.id, localized('Could not create folder.'));
    if (category) move(category);
  };
  const move = (category: Category) => {
    const source = 'Category Picker: New Category';
    // Folders go through TaskFactory, which is told where the conversations come from. For a
    // label, one task adds it and removes the labels gathered from all the conversations.
    Actions.queueTasks(
      category instanceof Folder
        ? TaskFactory.tasksForMovingTo(category, { source, threads, from })
        : [
            new ChangeLabelsTask({
              source,
              threads,
              labelsToAdd: [category],
              labelsToRemove: threads.flatMap(({ labels }) => labels),
            }),
          ],
    );
  };
  return (
    <PickerMenu
      threads={threads}
      account={account}
      placeholder={localized('Move to Folder')}
      completes
      choose={targetsAmong}
      mark={category => (
        <PickerIcon name={category instanceof Label ? 'tag.png' : `${category.role}.png`} />
      )}
      onPick={category => {
        move(category);
        close();
      }}
      onCreate={name => {
        void create(name);
        close();
      }}
    />
  );
}

/** Standard folders first. Not those where the person is, nor those where mail gets by itself. */
export function targetsAmong(categories: readonly Category[]): (Category | 'divider')[] {
  const inView = FocusedPerspectiveStore.current().categoriesInView();
  const isInUnwanted = inView.some(({ role }) => role === 'spam' || role === 'trash');
  // A search can look in several, and then the person may mean one of them.
  const [here, ...others] = inView.filter(({ id }) => categories.some(each => each.id === id));
  // Seen from spam or trash, the folder with role "all" becomes a target as well.
  const hiddenRoles = ['drafts', 'sent', 'snoozed', ...(isInUnwanted ? [] : ['all'])];
  // With one category in view, others is empty and that category is left out. With two, both stay.
  // With none, here is undefined and excludes nothing. Categories in view that are not in the
  // given list do not count.
  const targets = categories.filter(
    ({ id, role }) => !hiddenRoles.includes(role) && (others.length > 0 || id !== here?.id),
  );
  // A label with a role is not standard here and goes below the divider.
  const isStandard = (category: Category) => category instanceof Folder && Boolean(category.role);
  return [
    ...targets.filter(isStandard),
    'divider',
    ...targets.filter(category => !isStandard(category)),
  ];
}
