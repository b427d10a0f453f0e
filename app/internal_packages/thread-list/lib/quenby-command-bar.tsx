import { Actions, WorkspaceStore, localized } from 'quenby-exports';
import {
  InjectedComponentSet,
  RetinaImg,
  RovingTabIndexToolbar,
  useStores,
} from 'quenby-component-kit';
import { useEffect } from 'react';

type Mode = 'settings' | 'calendar' | 'contacts' | 'mail';

/** The browser client's style sheets tell its views apart by them. */
const MARKS: readonly Mode[] = ['settings', 'calendar', 'contacts'];

function currentMode(): Mode {
  if (WorkspaceStore.topSheet()?.id === 'Preferences') return 'settings';
  const view = WorkspaceStore.rootSheet()?.id;
  return view === 'Calendar' ? 'calendar' : view === 'Contacts' ? 'contacts' : 'mail';
}

/** In a browser, above the views whose panes have no headers of their own. */
export function QuenbyCommandBar() {
  const mode = useStores([WorkspaceStore], currentMode);
  useEffect(() => {
    const mark = `qz-view-${mode}`;
    if (!MARKS.includes(mode)) return undefined;
    document.body.classList.add(mark);
    return () => document.body.classList.remove(mark);
  }, [mode]);

  if (mode === 'settings') return <SettingsBar />;
  return mode === 'calendar' ? <CalendarBar /> : null;
}
QuenbyCommandBar.displayName = 'QuenbyCommandBar';
QuenbyCommandBar.containerRequired = false;

function SettingsBar() {
  const back = localized('Back');
  return (
    <div className="quenby-command-bar mode-settings">
      <RovingTabIndexToolbar className="command-bar-primary" label={localized('Settings')}>
        <button
          className="btn btn-toolbar"
          title={back}
          aria-label={back}
          onClick={() => Actions.popSheet()}
        >
          <RetinaImg
            className="way-back"
            name="sheet-back.png"
            mode={RetinaImg.Mode.ContentIsMask}
            aria-hidden
          />
          <span>{back}</span>
        </button>
        <div className="divider" />
        <h2 className="title">{localized('Settings')}</h2>
      </RovingTabIndexToolbar>
    </div>
  );
}

function CalendarBar() {
  return (
    <div className="quenby-command-bar mode-calendar">
      <RovingTabIndexToolbar className="command-bar-primary" label={localized('Calendar actions')}>
        <InjectedComponentSet
          className="command-bar-actions"
          matching={{ role: 'CalendarToolbar' }}
          containersRequired={false}
        />
      </RovingTabIndexToolbar>
    </div>
  );
}
