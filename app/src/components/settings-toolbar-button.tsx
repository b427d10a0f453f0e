import { useEffect, useRef, useState, type MouseEvent } from 'react';
import { Actions } from '../flux/actions';
import { localized } from '../intl';
import { zoomOfPage } from '../platform/page-zoom';
import { signOut } from '../services/hosted-service/sign-out';
import { DARK_THEME_NAME, LIGHT_THEME_NAME } from '../themes/theme-choice';
import { RetinaImg } from './retina-img';

/** In pixels. */
const MENU_WIDTH = 190;
const MARGIN = 6;
const BELOW_BUTTON = 4;

interface Place {
  readonly left: number;
  readonly top: number;
}

/**
 * The way to the preferences, the theme and the sign-out for toolbars in a browser that have no app bar
 * above them. Whoever builds such a view registers it there.
 */
export function SettingsToolbarButton() {
  const [place, setPlace] = useState<Place | null>(null);
  const wrapper = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const closeFromOutside = ({ target }: Event) => {
      if (!wrapper.current!.contains(target as Node)) setPlace(null);
    };
    document.addEventListener('click', closeFromOutside, true);
    return () => document.removeEventListener('click', closeFromOutside, true);
  }, []);

  const toggle = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation();
    setPlace(place ? null : placeBelow(event.currentTarget));
  };
  const entry = (label: string, choose: () => void) => (
    <button
      role="menuitem"
      // The focus stays where it is.
      onMouseDown={event => {
        event.preventDefault();
        setPlace(null);
        choose();
      }}
    >
      {label}
    </button>
  );
  const title = localized('Settings');
  return (
    <div ref={wrapper} className="settings-toolbar-button" style={{ order: -100 }}>
      <button
        className="btn btn-toolbar"
        title={title}
        aria-label={title}
        aria-haspopup="menu"
        aria-expanded={place !== null}
        onClick={toggle}
      >
        <RetinaImg name="toolbar-settings.png" mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
      </button>
      {place && (
        <div className="app-bar-menu" role="menu" style={{ position: 'fixed', ...place }}>
          {entry(`${title}…`, () => Actions.openPreferences())}
          <div className="app-bar-menu-account">{localized('Appearance')}</div>
          {entry(localized('Light'), () => AppEnv.themes.setActiveTheme(LIGHT_THEME_NAME))}
          {entry(localized('Dark'), () => AppEnv.themes.setActiveTheme(DARK_THEME_NAME))}
          <hr />
          {entry(localized('Sign out'), () => void signOut())}
        </div>
      )}
    </div>
  );
}
SettingsToolbarButton.displayName = 'SettingsToolbarButton';

function placeBelow(button: HTMLElement): Place {
  const { left, bottom } = button.getBoundingClientRect();
  const zoom = zoomOfPage();
  return {
    left: Math.max(MARGIN, Math.min(left / zoom, innerWidth / zoom - MARGIN - MENU_WIDTH)),
    top: bottom / zoom + BELOW_BUTTON,
  };
}
