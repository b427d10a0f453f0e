import type { Category } from '../flux/models/category';
import { localized } from '../intl';
import { ConditionMode, type MailRule, type RuleAction } from './mail-rule';

/** The message that a rule is made after. */
export interface RuleExample {
  readonly accountId: string;
  readonly fromEmail: string;
  readonly subject: string;
  readonly recipientEmail: string;
}

/** A condition on offer; it counts when it is ticked and has a value. */
export interface OfferedCondition {
  readonly key: string;
  readonly label: string;
  readonly templateKey: string;
  readonly isTicked: boolean;
  readonly value: string;
}

/** What the person has chosen. */
export interface RuleChoices {
  readonly conditions: readonly OfferedCondition[];
  /** Empty when the mail stays where it is. */
  readonly folderId: string;
  readonly moveToTrash: boolean;
  readonly markAsRead: boolean;
  readonly star: boolean;
}

const PREFIXES = /^(?:(?:re|fwd?|aw|sv|vs)(?:\[\d+\])?:\s*)+/i;

/** Without what replies and forwards put in front. */
export function cleanSubject(subject: string | null | undefined): string {
  return (subject ?? '').replace(PREFIXES, '').trim();
}

/** What the message has nothing for is not on offer. */
export function offeredConditions({
  fromEmail,
  subject,
  recipientEmail,
}: RuleExample): OfferedCondition[] {
  const at = fromEmail.lastIndexOf('@');
  const rows = [
    ['from', localized('From'), 'from', fromEmail],
    ['domain', localized('Anyone at'), 'from', at === -1 ? '' : fromEmail.slice(at)],
    ['subject', localized('Subject contains'), 'subject', cleanSubject(subject)],
    ['recipient', localized('Sent to'), 'anyRecipient', recipientEmail],
  ] as const;
  return rows
    .filter(([, , , value]) => value !== '')
    .map(([key, label, templateKey, value]) => {
      return { key, label, templateKey, value, isTicked: key === 'from' };
    });
}

/** The name that a rule has until the person gives it another. */
export function automaticName(choices: RuleChoices, folders: readonly Category[]): string {
  const chosen = chosenConditions(choices);
  if (chosen.length === 0) return localized('Untitled Rule');
  const name = chosen.map(({ value }) => value.trim()).join(' + ');
  const folder = folders.find(({ id }) => id === choices.folderId);
  const target = choices.moveToTrash ? localized('Trash [folder]') : folder?.shownName;
  return target ? `${name} → ${target}` : name;
}

/** Fails with what the person still has to choose. */
export function ruleOf(
  choices: RuleChoices,
  { usesLabels }: { readonly usesLabels: boolean },
): Pick<MailRule, 'conditionMode' | 'conditions' | 'actions'> {
  const { folderId, moveToTrash, markAsRead, star } = choices;
  const chosen = chosenConditions(choices);
  if (chosen.length === 0) {
    throw new Error(localized('Choose at least one condition on the left.'));
  }
  const move = { templateKey: usesLabels ? 'moveToLabel' : 'changeFolder', value: folderId };
  const actions: RuleAction[] = [
    ...(moveToTrash ? [{ templateKey: 'moveToTrash' }] : folderId ? [move] : []),
    ...(markAsRead ? [{ templateKey: 'markAsRead' }] : []),
    ...(star ? [{ templateKey: 'star' }] : []),
  ];
  if (actions.length === 0) throw new Error(localized('Choose what the rule should do.'));
  const conditions = chosen.map(({ templateKey, value }) => {
    return { templateKey, comparatorKey: 'contains', value: value.trim() };
  });
  return { conditionMode: ConditionMode.All, conditions, actions };
}

function chosenConditions({ conditions }: RuleChoices): OfferedCondition[] {
  return conditions.filter(({ isTicked, value }) => isTicked && value.trim() !== '');
}
