import type { MouseEvent } from 'react';
import { isRTL, localized } from '../intl';
import { isLinux, isMac, windowBridge } from '../platform';
import { useAltKey } from './use-alt-key';

/** Close, minimise and maximise, for windows that the desktop gives no frame. */
export function ToolbarWindowControls() {
  // Only macOS has two meanings for the third button.
  const isAltDown = useAltKey() && isMac();
  if (!isShown()) return null;
  const maximize = (event: MouseEvent) => {
    if (isMac() && !event.altKey) AppEnv.toggleFullScreen();
    else if (windowBridge.isMaximized()) windowBridge.unmaximize();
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

/** By the frame that this window has got: another choice holds for windows that are made later. */
function isShown(): boolean {
  return isMac() || (isLinux() && !AppEnv.getLoadSettings().frame);
}
