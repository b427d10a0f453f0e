/** The texts of the interface. For now they are English only: the language files come later. */
const PLACEHOLDER = /%(?:(\d+)\$)?@/g;

/** The text in the interface's language, with `%@` or `%1$@` replaced by the values. */
export function localized(text: string, ...values: readonly (string | number)[]): string {
  if (values.length === 0) return text;
  let next = 0;
  return text.replace(PLACEHOLDER, (placeholder, position?: string) => {
    const value = values[position ? Number(position) - 1 : next++];
    return value === undefined ? placeholder : String(value);
  });
}

export const isRTL = false;

export function initializeLocalization(_options: { readonly configDirPath: string }): void {}

export function getCurrentLocale(): string | null {
  return null;
}

export function getAvailableLanguages(): never {
  throw new Error('getAvailableLanguages - only English is available yet');
}

export function localizedReactFragment(text: string, ..._values: readonly unknown[]): never {
  throw new Error(`localizedReactFragment - cannot fill "${text}" yet`);
}
