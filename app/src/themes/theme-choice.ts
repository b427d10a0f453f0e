/** Stands for a light and a dark theme, and follows the system between them. */
export const AUTOMATIC_THEME_NAME = 'ui-automatic';
/** Also the theme that holds when the chosen one is missing. */
export const LIGHT_THEME_NAME = 'ui-light';
export const DARK_THEME_NAME = 'ui-dark';

/** The settings below `core` that decide about the theme, as far as they are there. */
export interface ThemeSettings {
  readonly theme?: string;
  readonly appearance?: { readonly lightThemeName?: string; readonly darkThemeName?: string };
}

/** What the person has chosen, which may be to follow the system. */
export function configuredTheme(
  settings: ThemeSettings | undefined,
  isPlainStart: boolean,
): string {
  return settings?.theme || (isPlainStart ? LIGHT_THEME_NAME : AUTOMATIC_THEME_NAME);
}

export function configuredLightTheme(settings: ThemeSettings | undefined): string {
  return settings?.appearance?.lightThemeName || LIGHT_THEME_NAME;
}

export function configuredDarkTheme(settings: ThemeSettings | undefined): string {
  return settings?.appearance?.darkThemeName || DARK_THEME_NAME;
}

/** The name of the theme to be seen now; there need not be one of that name. */
export function themeToShow(
  settings: ThemeSettings | undefined,
  { isPlainStart, isSystemDark }: { isPlainStart: boolean; isSystemDark: boolean },
): string {
  const configured = configuredTheme(settings, isPlainStart);
  if (configured !== AUTOMATIC_THEME_NAME) return configured;
  return isSystemDark ? configuredDarkTheme(settings) : configuredLightTheme(settings);
}
