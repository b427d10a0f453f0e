import { Platform, localized, type Message } from 'quenby-exports';

/** How a screen reader announces a message among the others. */
export function labelOf(
  { from, date, snippet }: Message,
  { collapsed, author }: { readonly collapsed: boolean; readonly author: string | undefined },
): string {
  const sender = author ?? from[0]?.displayName({ compact: true }) ?? localized('Unknown');
  const day = date?.toLocaleDateString(Platform.systemLanguage) ?? '';
  return collapsed
    ? localized('%@ on %@: %@', sender, day, snippet ?? '')
    : localized('Message from %@ on %@', sender, day);
}
