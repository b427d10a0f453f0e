import { localized } from 'quenby-exports';

export type SidebarView = 'participants' | 'calendar';

interface SidebarViewToggleProps {
  readonly selectedView: SidebarView;
  readonly onSelectView: (view: SidebarView) => void;
}

/** What stands beside the conversation: its people, or the person's days. */
export function SidebarViewToggle({ selectedView, onSelectView }: SidebarViewToggleProps) {
  const button = (view: SidebarView, label: string) => (
    <button
      type="button"
      className={view === selectedView ? 'toggle-btn active' : 'toggle-btn'}
      aria-pressed={view === selectedView}
      onClick={() => onSelectView(view)}
    >
      {label}
    </button>
  );
  return (
    <div className="sidebar-view-toggle">
      {button('participants', localized('Participants'))}
      {button('calendar', localized('Calendar'))}
    </div>
  );
}
SidebarViewToggle.displayName = 'SidebarViewToggle';
