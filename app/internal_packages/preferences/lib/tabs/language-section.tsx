import type { ConfigLike } from 'quenby-component-kit';
import {
  getAvailableLanguages,
  hasLanguage,
  leadsToOtherTexts,
  localized,
  type Language,
} from 'quenby-exports';
import { SettingsSection } from '../settings-section';
import { startAgain } from './start-again';

const SETTING = 'core.intl.language';

/** The language of the interface, which windows learn only when they start. */
export function LanguageSection({ config }: { readonly config: ConfigLike }) {
  const chosen: string = config.get(SETTING) ?? '';
  const { automatic, verified, experimental } = getAvailableLanguages();
  const title = localized('Interface Language');
  return (
    <SettingsSection title={title}>
      <div className="setting-controls">
        <select
          aria-label={title}
          value={chosen}
          onChange={event => config.set(SETTING, event.target.value)}
        >
          <option value="">{`${localized('Automatic')} (${automatic.name})`}</option>
          <hr />
          <optgroup label={localized('Contributed:')}>{optionsFor(verified)}</optgroup>
          <hr />
          <optgroup label={localized('Experimental:')}>{optionsFor(experimental)}</optgroup>
        </select>
        {leadsToOtherTexts(chosen) && (
          <button className="btn btn-small" onClick={startAgain}>
            {localized('Relaunch')}
          </button>
        )}
      </div>
    </SettingsSection>
  );
}
LanguageSection.displayName = 'LanguageSection';

function optionsFor(languages: readonly Language[]) {
  return languages
    .filter(({ key }) => hasLanguage(key))
    .map(({ key, name }) => (
      <option key={key} value={key}>
        {name}
      </option>
    ));
}
