import { RetinaImg } from '../components/retina-img';
import { isRTL, localized } from '../intl';
import { appBridge, isLinux, isWindows } from '../platform';
import { hasMenuBar } from './menu-bar';

/** Opens the program's menu, in windows without a menu bar. */
export function ToolbarMenuControl() {
  if (!isShown()) return null;
  const label = localized('Application menu');
  return (
    <div className="toolbar-menu-control" style={{ order: isRTL ? -10000 : 10000 }}>
      <button
        tabIndex={0}
        className="btn btn-toolbar"
        aria-label={label}
        title={label}
        // Its commands, such as Undo, are for the text in which the person writes.
        onMouseDown={event => event.preventDefault()}
        onClick={() => appBridge.popupApplicationMenu()}
      >
        <RetinaImg name="windows-menu-icon.png" mode={RetinaImg.Mode.ContentIsMask} />
      </button>
    </div>
  );
}
ToolbarMenuControl.displayName = 'ToolbarMenuControl';

function isShown(): boolean {
  return isWindows() || (isLinux() && !hasMenuBar());
}
