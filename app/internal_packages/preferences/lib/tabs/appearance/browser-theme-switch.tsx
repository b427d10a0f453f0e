import { localized } from 'quenby-exports';
import { useSyncExternalStore } from 'react';
import { SettingsSection } from '../../settings-section';

function onThemeChanged(tell: () => void): () => void {
  const subscription = AppEnv.themes.onDidChangeActiveThemes(tell);
  return () => subscription.dispose();
}

const isDark = () => /dark/i.test(AppEnv.themes.getActiveTheme().name);

/** A browser is given the two looks that come with the page, and no others. */
export function BrowserThemeSwitch() {
  const isDarkNow = useSyncExternalStore(onThemeChanged, isDark);
  const title = localized('Theme');
  const button = (label: string, theme: string, isActive: boolean) => (
    <button
      className={isActive ? 'btn btn-small active' : 'btn btn-small'}
      aria-pressed={isActive}
      onClick={() => AppEnv.themes.setActiveTheme(theme)}
    >
      {label}
    </button>
  );
  return (
    <SettingsSection title={title}>
      <div className="button-group" role="group" aria-label={title}>
        {button(localized('Dark'), 'ui-dark', isDarkNow)}
        {button(localized('Light'), 'ui-light', !isDarkNow)}
      </div>
    </SettingsSection>
  );
}
BrowserThemeSwitch.displayName = 'BrowserThemeSwitch';
