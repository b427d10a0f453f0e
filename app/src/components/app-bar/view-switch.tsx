import { Actions } from '../../flux/actions';
import { WorkspaceStore } from '../../flux/stores/workspace-store';
import { localized } from '../../intl';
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
  if (id === 'Threads') showMail();
  else if (sheet) Actions.selectRootSheet(sheet);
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
