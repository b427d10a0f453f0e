import { Actions } from '../../flux/actions';
import { FocusedPerspectiveStore } from '../../flux/stores/focused-perspective-store';
import { WorkspaceStore } from '../../flux/stores/workspace-store';
import type { Sheet } from '../../flux/stores/workspace/sheets';
import { localized } from '../../intl';
import type { MailboxPerspective } from '../../mailbox-perspective';
import { AccountSidebar } from '../../registries/extension-registry';
import { showMail } from '../../services/show-mail';
import { useStores } from '../use-stores';

interface View {
  readonly id: string;
  readonly label: string;
}

/** The packages that bring them may be missing. */
const offeredViews = (): View[] =>
  [
    { id: 'Threads', label: localized('Mail') },
    { id: 'Calendar', label: localized('Calendar') },
    { id: 'Contacts', label: localized('Contacts') },
    { id: 'Tasks', label: localized('Tasks') },
    { id: 'Activity', label: localized('Activity') },
  ].filter(({ id }) => id in WorkspaceStore.Sheet);

function select(id: string) {
  const sheet = WorkspaceStore.Sheet[id];
  if (id === 'Threads') return showMail();
  if (!sheet) return;
  // The sidebar marks the mailbox in view, and would go on to mark the last one.
  const mailbox = mailboxOn(sheet);
  if (mailbox) Actions.focusMailboxPerspective(mailbox);
  else Actions.selectRootSheet(sheet);
}

/** What the sidebar opens there. */
function mailboxOn(sheet: Sheet): MailboxPerspective | undefined {
  const accountIds = FocusedPerspectiveStore.sidebarAccountIds();
  return AccountSidebar.extensions()
    .map(extension => extension.sidebarItem?.(accountIds)?.perspective)
    .find(perspective => perspective?.sheet() === sheet);
}

/** Leads to the mail, the calendar and the others. On a telephone there is only room for a list. */
export function ViewSwitch() {
  const { views, current } = useStores([WorkspaceStore], () => ({
    views: offeredViews(),
    current: WorkspaceStore.rootSheet()?.id ?? 'Threads',
  }));
  const name = localized('Views');
  return (
    <>
      <nav className="app-bar-switch" aria-label={name}>
        {views.map(({ id, label }) => (
          <button
            key={id}
            className={id === current ? 'active' : ''}
            aria-current={id === current}
            onClick={() => select(id)}
          >
            {label}
          </button>
        ))}
      </nav>
      <select
        className="app-bar-switch-compact"
        aria-label={name}
        value={current}
        onChange={({ target }) => select(target.value)}
      >
        {views.map(({ id, label }) => (
          <option key={id} value={id}>
            {label}
          </option>
        ))}
      </select>
    </>
  );
}
