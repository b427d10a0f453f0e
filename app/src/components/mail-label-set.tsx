import type { ReactElement } from 'react';
import { Actions } from '../flux/actions';
import type { Category } from '../flux/models/category';
import type { Message } from '../flux/models/message';
import type { Thread } from '../flux/models/thread';
import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import { FocusedPerspectiveStore } from '../flux/stores/focused-perspective-store';
import { FolderNamesHiddenByDefault } from '../flux/stores/shown-messages';
import { ChangeLabelsTask } from '../flux/tasks/change-labels-task';
import { InjectedComponentSet } from './injected-component-set';
import { MailLabel } from './mail-label';

export interface MailLabelSetProps {
  readonly thread: Thread;
  /** For the features that add marks of their own. */
  readonly messages?: readonly Message[];
  readonly removable?: boolean;
  /** Also the label whose mailbox is open. */
  readonly includeCurrentCategories?: boolean;
}

/** The same few labels stand in thousands of rows. */
const sharedChips = new Map<string, ReactElement>();

/** The labels of a conversation. */
export function MailLabelSet(props: MailLabelSetProps) {
  const { thread, messages, removable, includeCurrentCategories = false } = props;
  const chips = labelsToShow(thread, includeCurrentCategories).map(label =>
    removable ? (
      <MailLabel key={label.id} label={label} onRemove={() => removeLabel(thread, label)} />
    ) : (
      sharedChip(label)
    ),
  );
  return (
    <InjectedComponentSet
      inline
      containersRequired={false}
      matching={{ role: 'Thread:MailLabel' }}
      className="thread-injected-mail-labels"
      exposedProps={{ thread, messages }}
    >
      {chips}
    </InjectedComponentSet>
  );
}
MailLabelSet.displayName = 'MailLabelSet';

function labelsToShow(thread: Thread, includeCurrentCategories: boolean): Category[] {
  const account = AccountStore.accountForId(thread.accountId);
  if (!account?.usesLabels()) return [];
  const ignored = new Set(
    [
      ...CategoryStore.hiddenCategories(account),
      ...(includeCurrentCategories ? [] : FocusedPerspectiveStore.current().categories()),
    ].map(({ id }) => id),
  );
  return thread
    .sortedCategories()
    .filter(
      ({ id, role }) =>
        !FolderNamesHiddenByDefault.includes(role) &&
        !ignored.has(id) &&
        CategoryStore.byId(account, id),
    );
}

function sharedChip(label: Category): ReactElement {
  const key = `${label.id} ${label.displayName}`;
  const chip = sharedChips.get(key) ?? <MailLabel key={label.id} label={label} />;
  sharedChips.set(key, chip);
  return chip;
}

function removeLabel(thread: Thread, label: Category): void {
  Actions.queueTask(
    new ChangeLabelsTask({
      source: 'Label Remove Icon',
      threads: [thread],
      labelsToAdd: [],
      labelsToRemove: [label],
    }),
  );
}
