import type { MailRule, RuleCondition } from './mail-rule';

/** Only the mail server sees all headers. */
const ON_SERVER_ONLY: readonly string[] = ['sender', 'header'];

/** Whether it takes the mail server to find out for which mail the rule holds. */
export function isJudgedByServer({ conditions }: Pick<MailRule, 'conditions'>): boolean {
  return (conditions ?? []).some(({ templateKey }) => ON_SERVER_ONLY.includes(templateKey));
}

/** Whether the rule can hold for anything here: unfinished ones don't. */
export function mayHoldHere({ conditionMode, conditions }: MailRule): boolean {
  const may = ({ templateKey, comparatorKey, value }: RuleCondition) =>
    !ON_SERVER_ONLY.includes(templateKey) &&
    (Boolean(value) || comparatorKey === 'exists' || comparatorKey === 'equals');
  return conditionMode === 'all' ? (conditions ?? []).every(may) : (conditions ?? []).some(may);
}
