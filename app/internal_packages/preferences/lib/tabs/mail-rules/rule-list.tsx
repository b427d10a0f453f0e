import { EditableList } from 'quenby-component-kit';
import { Actions, localized, sieveStatusForAccount, type MailRule } from 'quenby-exports';

interface RuleListProps {
  readonly accountId: string;
  /** In the order in which they are applied. */
  readonly rules: readonly MailRule[];
  readonly selected?: MailRule;
  readonly onSelect: (ruleId: string) => void;
}

export function RuleList({ accountId, rules, selected, onSelect }: RuleListProps) {
  return (
    <EditableList<MailRule>
      className="rule-list"
      showEditIcon
      items={rules}
      selected={selected}
      itemContent={rule => <RuleName rule={rule} />}
      itemName={({ name }) => name}
      onCreateItem={() => Actions.addMailRule({ accountId })}
      onDeleteItem={({ id }) => Actions.deleteMailRule(id)}
      onItemEdited={(name, { id }) => Actions.updateMailRule(id, { name })}
      onReorderItem={({ id }, _start, end) => Actions.reorderMailRule(id, end)}
      onSelectItem={({ id }) => onSelect(id)}
    />
  );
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
