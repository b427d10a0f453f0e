/** As it can stand in a `<style>`. Written out, an escaped "</style>" in a string would be a real one. */
export function sheetTextOf(rules: Iterable<CSSRule>): string {
  const text = [...rules].map(({ cssText }) => cssText).join('\n');
  return text.replace(/<(?=[/!a-z])/gi, '\\3c ');
}

/** For a draft. A sheet in it would also restyle the words of whoever sends it. */
export function withoutStyleSheets(html: string): string {
  return html.replace(/<style\b[^>]*>[^]*?(?:<\/style\s*>|$)/gi, '');
}
