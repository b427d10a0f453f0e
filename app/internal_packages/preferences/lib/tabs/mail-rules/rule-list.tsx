import { EditableList } from 'quenby-component-kit';
import {
  Actions,
  isDeletionWanted,
  localized,
  sieveStatusForAccount,
  type MailRule,
} from 'quenby-exports';

interface RuleListProps {
  readonly accountId: string;
  /** In the order in which they are applied. */
  readonly rules: readonly MailRule[];
  readonly selected?: MailRule;
  /** The only rule has just been added. */
  readonly isFirstNew: boolean;
  readonly onSelect: (ruleId: string) => void;
}

export function RuleList({ accountId, rules, selected, isFirstNew, onSelect }: RuleListProps) {
  return (
    <EditableList<MailRule>
      className="rule-list"
      showEditIcon
      items={rules}
      selected={selected}
      isFirstNew={isFirstNew}
      itemContent={rule => <RuleName rule={rule} />}
      itemName={({ name }) => name}
      onCreateItem={() => Actions.addMailRule({ accountId })}
      onDeleteItem={removeRule}
      onItemEdited={(name, { id }) => Actions.updateMailRule(id, { name })}
      onReorderItem={({ id }, _start, end) => Actions.reorderMailRule(id, end)}
      onSelectItem={({ id }) => onSelect(id)}
    />
  );
}

async function removeRule({ id, name }: MailRule): Promise<boolean> {
  const isWanted = await isDeletionWanted(localized('Delete “%@”', name));
  if (isWanted) Actions.deleteMailRule(id);
  return isWanted;
}

function RuleName({ rule: { id, name, disabled, accountId } }: { readonly rule: MailRule }) {
  const isOnServer = !disabled && sieveStatusForAccount(accountId)?.serverRuleIds.has(id);
  return (
    <>
      <span className={disabled ? 'rule-name is-disabled' : 'rule-name'} dir="auto">
        {name}
      </span>
      {isOnServer && (
        <span
          className="server-badge"
          title={localized('Filters mail as it arrives, even when Quenby is closed.')}
        >
          {localized('server')}
        </span>
      )}
    </>
  );
}
