type Value = string | number | boolean | readonly Value[] | { readonly [key: string]: Value };

/** The value as the tools of macOS read it, within their files as well as by itself. */
export function propertyList(value: Value): string {
  if (typeof value === 'string') return `<string>${escaped(value)}</string>`;
  if (typeof value === 'number') return `<integer>${value}</integer>`;
  if (typeof value === 'boolean') return `<${value}/>`;
  if (isList(value)) return `<array>${value.map(propertyList).join('')}</array>`;
  const entries = Object.entries(value).map(
    ([key, each]) => `<key>${escaped(key)}</key>${propertyList(each)}`,
  );
  return `<dict>${entries.join('')}</dict>`;
}

export function propertyListFile(value: Value): string {
  return `<?xml version="1.0" encoding="UTF-8"?>\n<plist version="1.0">${propertyList(value)}</plist>\n`;
}

const isList = (value: object): value is readonly Value[] => Array.isArray(value);

const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
