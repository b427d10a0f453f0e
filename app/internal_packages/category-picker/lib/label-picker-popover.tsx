/*
 * Lets labels be put on or taken off the given conversations through a PickerMenu. The menu is
 * narrowed to the person's own labels, and each one shows a box for how many of the conversations
 * carry it. Picking and creating both end in a ChangeLabelsTask, and the popover closes at once
 * without waiting for the server.
 */
import { LabelColorizer, RetinaImg } from 'quenby-component-kit';
import {
  Actions,
  ChangeLabelsTask,
  Label,
  localized,
  type Category,
  type Thread,
} from 'quenby-exports';
import { createCategory } from './create-category';
import { PickerMenu, type PickerProps } from './picker-menu';

/** Puts a label on conversations, or takes it off when all of them carry it. */
export function LabelPickerPopover({ threads, account }: PickerProps) {
  // The given labels are spread last and replace one of the empty lists, so a caller names only
  // the side that changes.
  const change = (source: string, labels: object) =>
    Actions.queueTask(
      new ChangeLabelsTask({ source, threads, labelsToAdd: [], labelsToRemove: [], ...labels }),
    );
  const create = async (name: string) => {
    // Null means failure, which createCategory has already reported, so no change is queued. By
    // now the popover has been closed; threads are those it was opened with.
    const label = await createCategory(name, account.id, 'Could not create label.');
    if (label) change('Category Picker: New Category', { labelsToAdd: [label] });
  };
  return (
    <PickerMenu
      threads={threads}
      account={account}
      placeholder={localized('Apply Label')}
      choose={ownLabelsAmong}
      mark={label => <Usage label={label} threads={threads} />}
      onPick={label => {
        // With a label on two of three conversations, 2 is not 3 and it is added; picked again
        // when it is on all three, it is removed.
        const isOnAll = usageOf(label, threads) === threads.length;
        change(
          'Category Picker: Existing Category',
          isOnAll ? { labelsToRemove: [label] } : { labelsToAdd: [label] },
        );
        Actions.closePopover();
      }}
      onCreate={name => {
        void create(name);
        Actions.closePopover();
      }}
    />
  );
}

/** The others say where mail is, which the person changes by other means. */
const ownLabelsAmong = (categories: readonly Category[]) =>
  categories.filter(category => category instanceof Label && !category.role);

/**
 * Compares ids, not objects, and counts a conversation once.
 */
function usageOf({ id }: Category, threads: readonly Thread[]): number {
  return threads.filter(thread => thread.categories.some(category => category.id === id)).length;
}

/** Whether all, some or none of the conversations carry the label. */
function Usage({
  label,
  threads,
}: {
  readonly label: Category;
  readonly threads: readonly Thread[];
}) {
  const usage = usageOf(label, threads);
  // For three conversations, a usage of 3 gives the checkmark, 1 or 2 the conflicted mark, and 0
  // leaves the box empty.
  const mark = usage === threads.length ? 'tagging-checkmark.png' : 'tagging-conflicted.png';
  return (
    <span
      className="label-usage"
      style={{ backgroundColor: LabelColorizer.backgroundColorDark(label) }}
    >
      <RetinaImg name="tagging-checkbox.png" mode={RetinaImg.Mode.ContentPreserve} />
      {usage > 0 && <RetinaImg name={mark} mode={RetinaImg.Mode.ContentPreserve} />}
    </span>
  );
}
