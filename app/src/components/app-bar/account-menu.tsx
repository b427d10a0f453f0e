import { useEffect, useRef, useState } from 'react';
import { Actions } from '../../flux/actions';
import { AccountStore } from '../../flux/stores/account-store';
import { localized } from '../../intl';
import { closeByGoingBack } from '../../platform/back-button';
import { signOut, signOutEverywhere } from '../../services/hosted-service/sign-out';
import { moveByArrows } from '../menu-keys';
import { useStores } from '../use-stores';

const choices = () => [
  { label: localized('Settings'), choose: () => Actions.openPreferences() },
  { label: localized('Sign Out'), choose: () => void signOut() },
  { label: localized('Sign Out Everywhere'), choose: askAboutAllDevices },
];

function askAboutAllDevices() {
  const question = localized(
    'Sign out on every device and browser where you are signed in to Quenby?',
  );
  if (confirm(question)) void signOutEverywhere();
}

/** Who is signed in, with the way to the settings and out. */
export function AccountMenu() {
  const label = useStores([AccountStore], () => AccountStore.accounts()[0]?.emailAddress ?? '');
  const [isOpen, setOpen] = useState(false);
  const element = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    const closeFromOutside = ({ target }: MouseEvent) => {
      if (!element.current!.contains(target as Node)) setOpen(false);
    };
    document.addEventListener('click', closeFromOutside, true);
    return () => document.removeEventListener('click', closeFromOutside, true);
  }, []);
  useEffect(() => {
    if (!isOpen) return undefined;
    // The arrow keys are for the choices now, and not for the list below.
    element.current!.querySelector<HTMLElement>('[role=menuitem]')!.focus();
    return closeByGoingBack(() => setOpen(false));
  }, [isOpen]);
  const close = () => {
    // The focus would be lost with the menu.
    if (isOpen) button.current!.focus();
    setOpen(false);
  };
  return (
    <div
      ref={element}
      className="app-bar-account"
      onKeyDown={event => event.key === 'Escape' && close()}
    >
      <button
        ref={button}
        className="app-bar-avatar"
        title={label}
        aria-label={label || localized('Account')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {label.charAt(0).toUpperCase() || '?'}
      </button>
      {isOpen && (
        <div className="app-bar-menu" role="menu" onKeyDown={moveByArrows}>
          <div className="app-bar-menu-account">{label}</div>
          {choices().map(({ label: name, choose }) => (
            <button
              key={name}
              role="menuitem"
              onClick={() => {
                close();
                choose();
              }}
            >
              {name}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
