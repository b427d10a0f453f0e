import { useEffect, useState, type MouseEvent } from 'react';
import { isRTL, localized } from '../intl';
import { ALT_KEY_STATE_CHANGE } from '../keymaps/alt-key';
import { isLinux, isMac } from '../platform';

/** Close, minimise and maximise, for windows that the desktop gives no frame. */
export function ToolbarWindowControls() {
  const isAltDown = useAltKey();
  if (!isShown()) return null;
  const maximize = (event: MouseEvent) => {
    if (isMac() && !event.altKey) AppEnv.toggleFullScreen();
    else AppEnv.maximize();
  };
  return (
    <div
      className={isAltDown ? 'toolbar-window-controls alt-true' : 'toolbar-window-controls'}
      role="toolbar"
      aria-label={localized('Window Controls')}
      style={{ order: isRTL ? 1000 : -1000 }}
    >
      <button
        tabIndex={-1}
        className="close"
        aria-label={localized('Close window')}
        onClick={() => AppEnv.close()}
      />
      <button
        tabIndex={-1}
        className="minimize"
        aria-label={localized('Minimize window')}
        onClick={() => AppEnv.minimize()}
      />
      <button
        tabIndex={-1}
        className="maximize"
        aria-label={localized('Maximize window')}
        onClick={maximize}
      />
    </div>
  );
}
ToolbarWindowControls.displayName = 'ToolbarWindowControls';

function isShown(): boolean {
  if (isMac()) return true;
  return isLinux() && AppEnv.config.get('core.workspace.menubarStyle') === 'hamburger';
}

/** Only macOS has two meanings for the third button. */
function useAltKey(): boolean {
  const [isDown, setDown] = useState(false);
  useEffect(() => {
    if (!isMac()) return undefined;
    const update = () => setDown(AppEnv.keymaps.getIsAltKeyDown());
    document.addEventListener(ALT_KEY_STATE_CHANGE, update);
    return () => document.removeEventListener(ALT_KEY_STATE_CHANGE, update);
  }, []);
  return isDown;
}
