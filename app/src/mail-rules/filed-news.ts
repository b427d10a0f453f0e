import type { Message } from '../flux/models/message';
import type { MailRule } from './mail-rule';

/**
 * Whether somebody has read and filed the message before this computer heard of it, as on a telephone while the
 * program was closed. What lies in a folder unread was brought there by filters, and rules go on from there; so do
 * they after rules of their own that mark mail as read, on a mail server or another computer.
 */
export function isFiledNews({ folder, unread }: Message, rules: readonly MailRule[]): boolean {
  if (unread !== false || !folder || (folder.role && folder.role !== 'archive')) return false;
  const actions = rules.filter(({ disabled }) => !disabled).flatMap(rule => rule.actions ?? []);
  const mayBeOfRules =
    actions.some(({ templateKey }) => templateKey === 'markAsRead') &&
    actions.some(({ templateKey, value }) => templateKey === 'changeFolder' && value === folder.id);
  return !mayBeOfRules;
}
