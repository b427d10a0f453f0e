import { localized, type Package } from 'quenby-exports';

interface AutomaticThemesProps {
  readonly themes: readonly Package[];
  readonly lightTheme: string;
  readonly darkTheme: string;
}

/** Between which themes the automatic one changes. */
export function AutomaticThemes({ themes, lightTheme, darkTheme }: AutomaticThemesProps) {
  const concrete = themes.filter(({ name }) => name !== 'ui-automatic');
  const list = (label: string, chosen: string, choose: (name: string) => void) => (
    <label>
      {label}
      <select value={chosen} onChange={event => choose(event.target.value)}>
        {concrete.map(({ name, displayName }) => (
          <option key={name} value={name}>
            {localized(displayName)}
          </option>
        ))}
      </select>
    </label>
  );
  return (
    <div className="automatic-themes">
      {list(`☀ ${localized('When light')}`, lightTheme, name => AppEnv.themes.setLightTheme(name))}
      {list(`☾ ${localized('When dark')}`, darkTheme, name => AppEnv.themes.setDarkTheme(name))}
    </div>
  );
}
