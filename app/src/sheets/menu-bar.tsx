import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react';
import { localized } from '../intl';
import { appBridge, isLinux } from '../platform';
import { closeContextMenu } from '../platform/context-menu';
import { useAltKey } from './use-alt-key';

/** Windows of ours have none from the desktop, also those that it gives a frame. */
export function hasMenuBar(): boolean {
  return isLinux() && Boolean(AppEnv.getLoadSettings().frame);
}

/** The application's menus beside each other. Alt opens the first of them. */
export function MenuBar() {
  const labels = useSyncExternalStore(onMenuChanged, labelsOfMenus).split('\n');
  const [openLabel, setOpenLabel] = useState<string | null>(null);
  const bar = useRef<HTMLDivElement>(null);
  const isAltDown = useAltKey();

  const open = (index: number, isOpenedByKey: boolean) => {
    const label = labels[index]!;
    setOpenLabel(label);
    appBridge.openApplicationMenu(label, {
      element: bar.current!.children[index] as HTMLElement,
      isOpenedByKey,
      moveOn: direction => open((index + direction + labels.length) % labels.length, true),
      // The next one may be open by now.
      whenClosed: () => setOpenLabel(current => (current === label ? null : current)),
    });
  };
  useAltAlone(() => (openLabel ? closeContextMenu() : open(0, true)));

  const isAutoHiding = AppEnv.getLoadSettings().autoHideMenuBar;
  const isShown = isAltDown || openLabel !== null;
  const classes = ['menu-bar', isAutoHiding && 'auto-hiding', isShown && 'shown'];
  return (
    <div
      ref={bar}
      className={classes.filter(Boolean).join(' ')}
      role="menubar"
      aria-label={localized('Application menu')}
    >
      {labels.map((label, index) => (
        <div
          key={label}
          className="menu-title"
          role="menuitem"
          aria-haspopup="menu"
          aria-expanded={label === openLabel}
          onMouseDown={event => {
            // The focus stays where the chosen command is meant to act.
            event.preventDefault();
            if (openLabel) closeContextMenu();
            else open(index, false);
          }}
          onMouseEnter={() => {
            if (openLabel && openLabel !== label) open(index, false);
          }}
        >
          {label}
        </div>
      ))}
    </div>
  );
}
MenuBar.displayName = 'MenuBar';

function onMenuChanged(tell: () => void): () => void {
  const subscription = AppEnv.menu.onDidUpdate(tell);
  return () => subscription.dispose();
}

function labelsOfMenus(): string {
  const shown = AppEnv.menu.template.filter(({ visible }) => visible !== false);
  return shown.map(({ label }) => label).join('\n');
}

/** Alt begins many shortcuts: it counts when nothing else has happened until it is let go. */
function useAltAlone(press: () => void) {
  const pressAlt = useEffectEvent(press);
  useEffect(() => {
    let isAlone = false;
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    const forget = () => (isAlone = false);
    window.addEventListener('keydown', ({ key }) => (isAlone = key === 'Alt'), options);
    window.addEventListener('mousedown', forget, options);
    window.addEventListener('blur', forget, options);
    window.addEventListener(
      'keyup',
      ({ key }) => {
        if (key === 'Alt' && isAlone) pressAlt();
        forget();
      },
      options,
    );
    return () => listening.abort();
  }, []);
}
