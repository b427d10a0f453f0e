import { RetinaImg, useStores } from 'quenby-component-kit';
import { GrammarCheckPluginAPI, localized, type EditedDraft } from 'quenby-exports';
import { GrammarCheckStore } from './grammar-check-store';
import { ENABLED, isCheckEnabled } from './grammar-settings';

/** Turns the check on and off for all drafts, and says what it has found in this one. */
export function GrammarCheckToggle({ draft }: { readonly draft: EditedDraft }) {
  const { headerMessageId } = draft;
  const { isOn, isUnavailable, isChecking, count } = useStores([GrammarCheckStore], () => ({
    isOn: GrammarCheckStore.isEnabled(),
    isUnavailable: GrammarCheckStore.isUnavailable(),
    isChecking: GrammarCheckStore.isChecking(headerMessageId),
    count: GrammarCheckStore.errorCount(headerMessageId),
  }));
  const title = titleFor(isOn, isUnavailable, count);
  const toggle = () => {
    AppEnv.config.set(ENABLED, !isCheckEnabled());
    if (isCheckEnabled()) GrammarCheckPluginAPI.requestInitialCheckForDraft(headerMessageId);
  };
  const classes = [
    'btn btn-toolbar btn-grammar-check',
    isOn && !isUnavailable && 'btn-enabled',
    isChecking && 'checking',
  ];
  return (
    <button
      type="button"
      className={classes.filter(Boolean).join(' ')}
      tabIndex={-1}
      title={title}
      aria-label={title}
      aria-pressed={isOn}
      onClick={toggle}
    >
      <RetinaImg
        className="grammar-icon"
        url="quenby://composer-grammar-check/assets/icon-composer-grammar@2x.png"
        mode={RetinaImg.Mode.ContentIsMask}
      />
      {isChecking && (
        <RetinaImg
          className="grammar-spinner"
          name="inline-loading-spinner.gif"
          mode={RetinaImg.Mode.ContentPreserve}
        />
      )}
      {isOn && isUnavailable && (
        <RetinaImg
          className="grammar-warning"
          name="tiny-warning-sign.png"
          mode={RetinaImg.Mode.ContentPreserve}
        />
      )}
    </button>
  );
}
GrammarCheckToggle.displayName = 'GrammarCheckToggle';

function titleFor(isOn: boolean, isUnavailable: boolean, count: number): string {
  if (!isOn) return localized('Enable grammar check');
  if (isUnavailable) return localized('Grammar check is not available on this account');
  if (count > 0) return localized('Grammar check: %@ issue(s)', count);
  return localized('Grammar check: no issues');
}
