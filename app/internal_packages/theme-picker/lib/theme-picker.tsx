import { Flexbox, RovingTabIndexToolbar, ScrollRegion } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { useEffect, useRef, useState } from 'react';
import { AutomaticThemes } from './automatic-themes';
import { ThemeOption } from './theme-option';
import { sortThemes } from './theme-order';

/** All installed themes in small. The one that is pressed is applied at once, in every window. */
export function ThemePicker() {
  const { themes, activeTheme, lightTheme, darkTheme } = useThemes();
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    list.current!.querySelector<HTMLElement>('[aria-pressed="true"]')?.focus();
  }, []);
  return (
    <Flexbox direction="column" className="theme-picker">
      <h4>{localized('Themes')}</h4>
      <div className="theme-picker-hint">{localized('Click any theme to apply:')}</div>
      <ScrollRegion className="theme-picker-themes">
        {activeTheme === 'ui-automatic' && (
          <AutomaticThemes themes={themes} lightTheme={lightTheme} darkTheme={darkTheme} />
        )}
        <div ref={list}>
          <RovingTabIndexToolbar className="theme-options" label={localized('Themes')}>
            {themes.map(theme => (
              <ThemeOption
                key={theme.name}
                theme={theme}
                isActive={theme.name === activeTheme}
                onChoose={() => AppEnv.themes.setActiveTheme(theme.name)}
              />
            ))}
          </RovingTabIndexToolbar>
        </div>
      </ScrollRegion>
    </Flexbox>
  );
}
ThemePicker.displayName = 'ThemePicker';

const readThemes = () => ({
  themes: sortThemes(AppEnv.themes.getAvailableThemes()),
  activeTheme: AppEnv.themes.getActiveThemeSetting().name,
  lightTheme: AppEnv.themes.getConfiguredLightThemeName(),
  darkTheme: AppEnv.themes.getConfiguredDarkThemeName(),
});

function useThemes() {
  const [state, setState] = useState(readThemes);
  useEffect(() => {
    const readAgain = () => setState(readThemes());
    const subscription = AppEnv.themes.onDidChangeActiveThemes(readAgain);
    // Somebody may have put one into the folder since the window was opened.
    AppEnv.packages.discoverNewThemes().then(readAgain, AppEnv.reportError);
    return () => subscription.dispose();
  }, []);
  return state;
}
