/*
 * Draws a button that flips whether the sidebar is hidden. It keeps no state of its own: a click
 * only sends an action, and the look follows once WorkspaceStore reports the change.
 */
import { RetinaImg, useStores } from 'quenby-component-kit';
import { Actions, WorkspaceStore, localized } from 'quenby-exports';

/** Behind all other buttons of its toolbar. */
const ORDER = 500;

/** Shows and hides the column beside the conversation. */
export function ModeToggle() {
  const { MessageListSidebar } = WorkspaceStore.Location;
  const isHidden = useStores([WorkspaceStore], () =>
    WorkspaceStore.isLocationHidden(MessageListSidebar),
  );
  // The label names what the next press does, the class below what is so now: a hidden sidebar
  // gives "Show Sidebar" and mode-true.
  const label = isHidden ? localized('Show Sidebar') : localized('Hide Sidebar');
  return (
    <button
      className={`btn btn-toolbar mode-toggle mode-${isHidden}`}
      style={{ order: ORDER }}
      title={label}
      aria-label={label}
      onClick={() => Actions.toggleWorkspaceLocationHidden(MessageListSidebar!)}
    >
      <RetinaImg
        name="toolbar-person-sidebar.png"
        mode={RetinaImg.Mode.ContentIsMask}
        aria-hidden
      />
    </button>
  );
}
ModeToggle.displayName = 'ModeToggle';
ModeToggle.containerRequired = false;
