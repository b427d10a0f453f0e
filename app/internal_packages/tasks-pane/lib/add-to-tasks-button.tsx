import { RetinaImg } from 'quenby-component-kit';
import { localized, type Thread } from 'quenby-exports';
import { TodoStore } from './todo-store';

const MOST_PEOPLE = 3;

/** Makes a to-do of each selected conversation. */
export function AddToTasksButton({ items }: { readonly items: readonly Thread[] }) {
  if (items.length === 0) return null;
  const title = localized('Add to Tasks');
  return (
    <button
      type="button"
      tabIndex={-1}
      className="btn btn-toolbar"
      title={title}
      aria-label={title}
      onClick={() => void addAll(items)}
    >
      <RetinaImg name="toolbar-add-to-tasks.png" mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}
AddToTasksButton.displayName = 'AddToTasksButton';

async function addAll(threads: readonly Thread[]): Promise<void> {
  const made = threads.map(({ id, accountId, subject, participants }) => {
    const people = participants.slice(0, MOST_PEOPLE).map(({ email }) => email);
    return TodoStore.createTodoSoon({
      title: subject || localized('Untitled task'),
      description: `Mail: ${people.join(', ')} — thread:${id}`,
      accountId,
    });
  });
  if ((await Promise.all(made)).includes(false)) tellWhy();
}

export function tellWhy(): void {
  void AppEnv.showErrorDialog({
    title: localized('The task could not be added'),
    message: localized('This account has no calendar in which tasks can be kept.'),
  });
}
