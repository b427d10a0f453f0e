/*
 * Folds a list of actions into groups and words the people in them. Only neighbours are joined, so
 * the same message gets a second group when another one came between.
 */
import { localized } from 'quenby-exports';
import type { ActivityAction } from '../activity-action';

/** What followed upon each other with one message, newest first. Never empty. */
export type ActivityGroup = readonly [ActivityAction, ...ActivityAction[]];

export function groupsOf(actions: readonly ActivityAction[]): readonly ActivityGroup[] {
  const groups: [ActivityAction, ...ActivityAction[]][] = [];
  for (const action of actions) {
    const last = groups.at(-1);
    // Comparing with the first of the group is enough, as all in it agree on both ids.
    const isSame = last?.[0].messageId === action.messageId && last[0].pluginId === action.pluginId;
    if (isSame) last.push(action);
    else groups.push([action]);
  }
  return groups;
}

export const nameOf = ({ recipient }: ActivityAction): string =>
  recipient?.displayName() ?? localized('Someone');

/** Such as "Ann and 2 others". */
export function namesOf(group: ActivityGroup): string {
  const [head] = group;
  // People are told apart by address, and all without a recipient count as one: Ann, Bob, Ann and
  // an unknown reader make 2 others.
  const others = new Set(group.map(({ recipient }) => recipient?.email)).size - 1;
  if (!head.recipient || others === 0) return nameOf(head);
  return others === 1
    ? localized('%@ and 1 other', nameOf(head))
    : localized('%@ and %@ others', nameOf(head), others);
}
