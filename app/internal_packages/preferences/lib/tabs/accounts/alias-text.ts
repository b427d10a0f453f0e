import { RegExpUtils, localized, type Account } from 'quenby-exports';

/** Gives what the person has typed the form "Name <address>", with what they have left out. */
export function aliasText(text: string, { name, emailAddress }: Account): string {
  const address = RegExpUtils.emailRegex().exec(text);
  if (!address) return `${text || name} <${emailAddress}>`;
  // The address may stand in brackets.
  const typedName = text.slice(0, Math.max(0, address.index - 1)).trim();
  return `${typedName || name || localized('No name provided')} <${address[0]}>`;
}
