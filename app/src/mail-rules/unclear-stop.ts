import type { MailRule } from './mail-rule';
import { asksForHeaders } from './rule-headers';

/**
 * Whether the rule keeps others from older mail, and nobody can tell here from which: headers come with new mail
 * only, and a whole inbox is processed without its texts. Rules after it could throw away what it protects.
 */
export function isUnclearStop(rule: MailRule): boolean {
  return (
    !rule.disabled &&
    rule.actions.some(({ templateKey }) => templateKey === 'stopProcessing') &&
    (asksForHeaders(rule) || rule.conditions.some(({ templateKey }) => templateKey === 'body'))
  );
}
