/** What the program brings comes first, in this order. */
const INTERNAL_THEME_ORDER = [
  'ui-automatic',
  'ui-light',
  'ui-dark',
  'ui-darkside',
  'ui-taiga',
  'ui-ubuntu',
  'less-is-more',
];

export function sortThemes<Theme extends { readonly name: string }>(
  themes: readonly Theme[],
): Theme[] {
  const known = INTERNAL_THEME_ORDER.flatMap(name => themes.filter(theme => theme.name === name));
  return [...known, ...themes.filter(({ name }) => !INTERNAL_THEME_ORDER.includes(name))];
}
