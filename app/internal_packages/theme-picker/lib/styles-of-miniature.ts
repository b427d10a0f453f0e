import { LessCompileCache, type Package } from 'quenby-exports';

/** Compiled with the variables of the theme, as all style sheets of a window are that shows it. */
export function stylesOfMiniature(theme: Package): string {
  const { configDirPath, resourcePath } = AppEnv.getLoadSettings();
  const sheet = `${resourcePath}/internal_packages/theme-picker/preview-styles/theme-option.less`;
  const base = AppEnv.themes.getBaseTheme();
  const compile = (...themes: Package[]) => {
    const importPaths = themes.map(each => each.getStylesheetsPath());
    return new LessCompileCache({ configDirPath, resourcePath, importPaths }).read(sheet);
  };
  try {
    return compile(theme, base);
  } catch (error) {
    console.error(`The theme ${theme.name} cannot be shown`, error);
    return `${compile(base)} .swatches { visibility: hidden; }`;
  }
}
