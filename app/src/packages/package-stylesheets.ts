/** Of the files in a package's `styles`, those that a window loads: `index`, which imports the others, or all. */
export function stylesheetsToLoad(names: readonly string[]): readonly string[] {
  const index = names.find(name => name.startsWith('index.'));
  return index ? [index] : names.filter(name => name.endsWith('ss'));
}
