import type { MailRule } from './mail-rule';

const ABOUT_HEADERS: readonly string[] = ['sender', 'header'];
const ADDRESS_HEADERS: readonly string[] = ['from', 'to', 'cc', 'bcc', 'reply-to', 'sender'];

/**
 * Whether the rule looks at what stands only in the header. Mail comes with that while it is new; of other mail
 * nobody but the mail server can tell, by its marks.
 */
export function asksForHeaders({ conditions }: Pick<MailRule, 'conditions'>): boolean {
  return (conditions ?? []).some(({ templateKey }) => ABOUT_HEADERS.includes(templateKey));
}

/** Whether people mean one of the names or addresses in it, and not only the whole. */
export function isAddressHeader(name: string): boolean {
  return ADDRESS_HEADERS.includes(name.toLowerCase());
}
