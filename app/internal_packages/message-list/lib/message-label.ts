import { Platform, Utils, localized, type Message, type Thread } from 'quenby-exports';

/** How a screen reader announces a message among the others. */
export function labelOf(
  { from, date, snippet, subject }: Message,
  thread: Thread,
  { collapsed, author }: { readonly collapsed: boolean; readonly author: string | undefined },
): string {
  const sender = author ?? from[0]?.displayName({ compact: true }) ?? localized('Unknown');
  const day = date?.toLocaleDateString(Platform.systemLanguage) ?? '';
  const text = Utils.snippetWithNewSubject(snippet, subject, thread.subject);
  return collapsed
    ? localized('%@ on %@: %@', sender, day, text)
    : localized('Message from %@ on %@', sender, day);
}
