import type { DatabaseChangeRecord } from '../flux/stores/database-change-record';
import type { MailRule, RuleAction } from './mail-rule';

/** A renamed folder has another id, which the sync engine tells once. The same list when no rule names the folder. */
export function withRenamedFolders(
  rules: readonly MailRule[],
  { objectClass, objectsRawJSON }: DatabaseChangeRecord,
): readonly MailRule[] {
  if (objectClass !== 'Folder' && objectClass !== 'Label') return rules;
  let renamed = rules;
  for (const { id, was } of objectsRawJSON as readonly { id?: string; was?: string }[]) {
    const isMeant = ({ value }: RuleAction) => was !== undefined && value === was;
    if (!renamed.some(({ actions }) => actions.some(isMeant))) continue;
    const follow = (action: RuleAction) => (isMeant(action) ? { ...action, value: id } : action);
    renamed = renamed.map(rule => ({ ...rule, actions: rule.actions.map(follow) }));
  }
  return renamed;
}
