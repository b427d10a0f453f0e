import {
  Actions,
  CategoryStore,
  ChangeLabelsTask,
  FocusedPerspectiveStore,
  TaskFactory,
  localized,
  type MailboxPerspective,
  type Task,
  type Thread,
} from 'quenby-exports';
import { RetinaImg, RovingTabIndexToolbar, useStores } from 'quenby-component-kit';
import type { ComponentType, MouseEvent } from 'react';
import { queueTasks } from './queue-tasks';
import { removeAndShow, removeFromView } from './remove-from-view';
import { isRepeatedPress } from './repeated-press';
import { ToolbarCommands } from './toolbar-commands';

interface ThreadActionProps {
  /** At least one: toolbars only offer actions when there is something to act on. */
  readonly items: readonly Thread[];
}

const SOURCE = 'Toolbar Button: Thread List';
const gestureOn = (threads: readonly Thread[]) => ({
  threads,
  source: SOURCE,
  from: FocusedPerspectiveStore.current(),
});

interface ActionButtonProps {
  readonly threads: readonly Thread[];
  readonly label: string;
  readonly image: string;
  /** The shortcut acts exactly when the button is there. */
  readonly command: string;
  readonly tasks: () => readonly Task[];
  /** Whether the person is done with the open conversation. */
  readonly popsSheet?: boolean;
}

function ActionButton(props: ActionButtonProps) {
  const { threads, label, image, command, tasks, popsSheet = true } = props;
  const act = () => {
    queueTasks(tasks);
    if (popsSheet) Actions.popSheet();
  };
  const press = (event: MouseEvent) => {
    event.stopPropagation();
    if (!isRepeatedPress(event, threads)) act();
  };
  return (
    <ToolbarCommands commands={{ [command]: act }}>
      <button
        className="btn btn-toolbar"
        tabIndex={-1}
        title={label}
        aria-label={label}
        onClick={press}
      >
        <RetinaImg name={image} mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
      </button>
    </ToolbarCommands>
  );
}

/** Again and again: an account that has just been added gets its folders one after the other. */
const useIsOffered = (isOffered: (mailbox: MailboxPerspective) => boolean): boolean =>
  useStores([CategoryStore, FocusedPerspectiveStore], () =>
    isOffered(FocusedPerspectiveStore.current()),
  );

function ArchiveButton({ items: threads }: ThreadActionProps) {
  if (!useIsOffered(mailbox => mailbox.canArchiveThreads(threads))) return null;
  return (
    <ActionButton
      threads={threads}
      label={localized('Archive')}
      image="toolbar-archive.png"
      command="core:archive-item"
      tasks={() => TaskFactory.tasksForArchiving(gestureOn(threads))}
    />
  );
}

function MarkAsSpamButton({ items: threads }: ThreadActionProps) {
  const isOffered = useIsOffered(mailbox => mailbox.canMoveThreadsTo(threads, 'spam'));
  if (threads.every(({ folders }) => folders.some(({ role }) => role === 'spam'))) {
    return (
      <ActionButton
        threads={threads}
        label={localized('Not Spam')}
        image="toolbar-not-spam.png"
        command="core:report-not-spam"
        tasks={() => TaskFactory.tasksForMarkingNotSpam(gestureOn(threads))}
      />
    );
  }
  if (!isOffered) return null;
  return (
    <ActionButton
      threads={threads}
      label={localized('Mark as Spam')}
      image="toolbar-spam.png"
      command="core:report-as-spam"
      tasks={() => TaskFactory.tasksForMarkingAsSpam(gestureOn(threads))}
    />
  );
}

function HiddenGenericRemoveButton({ items }: ThreadActionProps) {
  const commands = {
    'core:gmail-remove-from-view': () => removeFromView(items),
    'core:remove-from-view': () => removeFromView(items),
    'core:remove-and-previous': () => removeAndShow(-1, items),
    'core:remove-and-next': () => removeAndShow(1, items),
  };
  return (
    <ToolbarCommands commands={commands}>
      <span />
    </ToolbarCommands>
  );
}

function TrashButton({ items: threads }: ThreadActionProps) {
  if (!useIsOffered(mailbox => mailbox.canMoveThreadsTo(threads, 'trash'))) return null;
  return (
    <ActionButton
      threads={threads}
      label={localized('Move to Trash')}
      image="toolbar-trash.png"
      command="core:delete-item"
      tasks={() => TaskFactory.tasksForMovingToTrash(gestureOn(threads))}
    />
  );
}

function ToggleStarredButton({ items: threads }: ThreadActionProps) {
  const areUnstarred = threads.every(({ starred }) => starred === false);
  return (
    <ActionButton
      threads={threads}
      label={areUnstarred ? localized('Star') : localized('Unstar')}
      image={areUnstarred ? 'toolbar-star.png' : 'toolbar-star-selected.png'}
      command="core:star-item"
      tasks={() => TaskFactory.tasksForInvertingStarred({ threads, source: SOURCE })}
      popsSheet={false}
    />
  );
}

function HiddenToggleImportantButton({ items: threads }: ThreadActionProps) {
  const isOffered = useIsOffered(
    mailbox =>
      mailbox.canMoveThreadsTo(threads, 'important') &&
      threads.every(({ accountId }) => CategoryStore.getImportantLabel(accountId)),
  );
  if (!isOffered || AppEnv.config.get('core.workspace.showImportant') !== true) return null;
  const areImportant = threads.every(({ labels }) =>
    labels.some(({ role }) => role === 'important'),
  );
  const command = areImportant ? 'core:mark-unimportant' : 'core:mark-important';
  const act = () => queueTasks(() => tasksForMarkingImportant(threads, !areImportant));
  return (
    <ToolbarCommands commands={{ [command]: act }}>
      <span />
    </ToolbarCommands>
  );
}

function tasksForMarkingImportant(items: readonly Thread[], isImportant: boolean) {
  return TaskFactory.tasksForThreadsByAccountId(items, (threads, accountId) => {
    const important = CategoryStore.getImportantLabel(accountId);
    if (!important) return null;
    return new ChangeLabelsTask({
      source: 'Keyboard Shortcut',
      threads,
      labelsToAdd: isImportant ? [important] : [],
      labelsToRemove: isImportant ? [] : [important],
    });
  });
}

function ToggleUnreadButton({ items: threads }: ThreadActionProps) {
  const unread = threads.every(thread => thread.unread === false);
  return (
    <ActionButton
      threads={threads}
      label={unread ? localized('Mark as Unread') : localized('Mark as Read')}
      image={unread ? 'toolbar-markasunread.png' : 'toolbar-markasread.png'}
      command={unread ? 'core:mark-as-unread' : 'core:mark-as-read'}
      tasks={() => TaskFactory.tasksForSettingUnread({ threads, unread, source: SOURCE })}
    />
  );
}

/** The button beside offers the contrary. A conversation that has just been opened is still unread, and soon is not. */
function HiddenKeepUnreadButton({ items: threads }: ThreadActionProps) {
  if (threads.every(({ unread }) => unread === false)) return null;
  const act = () => {
    queueTasks(() =>
      TaskFactory.tasksForSettingUnread({ threads, unread: true, source: 'Keyboard Shortcut' }),
    );
    Actions.popSheet();
  };
  return (
    <ToolbarCommands commands={{ 'core:mark-as-unread': act }}>
      <span />
    </ToolbarCommands>
  );
}

type Member = ComponentType<ThreadActionProps>;

/** Buttons that are one stop for the Tab key; the arrow keys go from one to the other. */
function buttonGroup(
  displayName: string,
  label: () => string,
  order: number,
  members: readonly Member[],
) {
  const ButtonGroup = (props: ThreadActionProps) => (
    <RovingTabIndexToolbar className="button-group" label={label()} style={{ order }}>
      {members.map((Button, index) => (
        <Button key={index} {...props} />
      ))}
    </RovingTabIndexToolbar>
  );
  return Object.assign(ButtonGroup, { displayName, containerRequired: false });
}

export const MoveButtons = buttonGroup('MoveButtons', () => localized('Move Actions'), -107, [
  ArchiveButton,
  MarkAsSpamButton,
  HiddenGenericRemoveButton,
  TrashButton,
]);

export const FlagButtons = buttonGroup('FlagButtons', () => localized('Flag Actions'), -103, [
  ToggleStarredButton,
  HiddenToggleImportantButton,
  HiddenKeepUnreadButton,
  ToggleUnreadButton,
]);
