/** What a webmail has put into a script; the text may be broken over lines. Fails when it is damaged. */
export function jsonOfBase64(text: string): object {
  const bytes = atob(text.replace(/[^A-Za-z0-9+/=]/g, ''));
  const utf8 = Uint8Array.from(bytes, character => character.charCodeAt(0));
  const value = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(utf8));
  if (value === null) throw new Error('Nothing was defined');
  return value;
}
