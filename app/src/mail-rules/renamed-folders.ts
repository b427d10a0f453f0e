import type { DatabaseChangeRecord } from '../flux/stores/database-change-record';
import type { MailRule, RuleAction } from './mail-rule';

/** A renamed folder has another id, which the sync engine tells once. */
export interface RenamedFolder {
  readonly id: string;
  readonly was: string;
}

export function renamedFoldersIn({
  objectClass,
  objectsRawJSON,
}: DatabaseChangeRecord): readonly RenamedFolder[] {
  if (objectClass !== 'Folder' && objectClass !== 'Label') return [];
  const folders = objectsRawJSON as readonly Partial<RenamedFolder>[];
  return folders.flatMap(({ id, was }) => (id && was ? [{ id, was }] : []));
}

/** The same list when no rule names one of the folders. */
export function withRenamedFolders(
  rules: readonly MailRule[],
  folders: readonly RenamedFolder[],
): readonly MailRule[] {
  let renamed = rules;
  for (const { id, was } of folders) {
    const isMeant = ({ value }: RuleAction) => value === was;
    if (!renamed.some(({ actions }) => actions.some(isMeant))) continue;
    const follow = (action: RuleAction) => (isMeant(action) ? { ...action, value: id } : action);
    renamed = renamed.map(rule => ({ ...rule, actions: rule.actions.map(follow) }));
  }
  return renamed;
}
