/*
 * Draws the strip at the top of the onboarding window: the title from the window's load settings
 * and at most one button. The depth picks the button, close on the first page and back on deeper
 * ones if the caller allows it, so a deeper page without that permission shows neither.
 */
import { RetinaImg } from 'quenby-component-kit';
import { AccountStore, localized } from 'quenby-exports';
import { OnboardingActions } from './onboarding-actions';

interface PageTopBarProps {
  readonly pageDepth: number;
  readonly allowMoveBack: boolean;
}

/** Stands in for the title bar that the window lacks: it is moved and closed here. */
export function PageTopBar({ pageDepth, allowMoveBack }: PageTopBarProps) {
  // Without an account, closing ends the whole program; with one, just this window goes. The
  // accounts are counted at the click, not at rendering.
  const close = () => (AccountStore.accounts().length === 0 ? AppEnv.quit() : AppEnv.close());
  return (
    <div className="page-top-bar">
      <span className="window-title">{AppEnv.getLoadSettings().title}</span>
      {pageDepth === 1 && (
        <BarButton icon="onboarding-close.png" name={localized('Close')} onClick={close} />
      )}
      {pageDepth > 1 && allowMoveBack && (
        <BarButton
          icon="onboarding-back.png"
          name={localized('Back')}
          onClick={() => OnboardingActions.moveToPreviousPage()}
        />
      )}
    </div>
  );
}

interface BarButtonProps {
  readonly icon: string;
  readonly name: string;
  onClick(): void;
}

function BarButton({ icon, name, onClick }: BarButtonProps) {
  return (
    <button className="btn btn-icon" title={name} aria-label={name} onClick={onClick}>
      <RetinaImg name={icon} mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}
