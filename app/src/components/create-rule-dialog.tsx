import { useState, type FormEvent, type ReactNode } from 'react';
import { Actions } from '../flux/actions';
import { AccountStore } from '../flux/stores/account-store';
import { CategoryStore } from '../flux/stores/category-store';
import { localized } from '../intl';
import {
  automaticName,
  offeredConditions,
  ruleOf,
  type OfferedCondition,
  type RuleChoices,
  type RuleExample,
} from '../mail-rules/rule-from-mail';
import { systemLanguage } from '../platform/system-language';

/** Makes a rule after the example of a message. */
export function CreateRuleDialog(example: RuleExample) {
  const { accountId } = example;
  const [choices, setChoices] = useState<RuleChoices>(() => ({
    conditions: offeredConditions(example),
    folderId: '',
    moveToTrash: false,
    markAsRead: false,
    star: false,
  }));
  /** Null until the person types one. */
  const [typedName, setTypedName] = useState<string | null>(null);
  const [appliesToExisting, setAppliesToExisting] = useState(false);
  const [error, setError] = useState('');
  const folders = targetsOf(accountId);
  const name = automaticName(choices, folders);

  const choose = (changes: Partial<RuleChoices>) => {
    setChoices({ ...choices, ...changes });
    setError('');
  };
  const changeCondition = (changed: OfferedCondition) =>
    choose({
      conditions: choices.conditions.map(one => (one.key === changed.key ? changed : one)),
    });
  const create = (event: FormEvent) => {
    event.preventDefault();
    try {
      const usesLabels = AccountStore.accountForId(accountId)?.usesLabels() ?? false;
      const rule = ruleOf(choices, { usesLabels });
      Actions.addMailRule({ accountId, name: typedName?.trim() || name, ...rule });
    } catch (problem) {
      setError((problem as Error).message);
      return;
    }
    if (appliesToExisting) Actions.startReprocessingMailRules(accountId);
    Actions.closeModal();
  };
  const actionBox = (key: 'moveToTrash' | 'markAsRead' | 'star', label: string) => (
    <CheckBox isTicked={choices[key]} onChange={isTicked => choose({ [key]: isTicked })}>
      {label}
    </CheckBox>
  );

  return (
    <form className="create-rule-dialog" onSubmit={create}>
      <h2>{localized('Create Rule')}</h2>
      <h6>{localized('For email where all of these match:')}</h6>
      <div className="conditions">
        {choices.conditions.map(condition => (
          <ConditionRow key={condition.key} condition={condition} onChange={changeCondition} />
        ))}
      </div>

      <h6>{localized('Do this:')}</h6>
      <label className="move">
        {localized('Move to folder')}
        <select
          disabled={choices.moveToTrash}
          value={choices.moveToTrash ? '' : choices.folderId}
          onChange={event => choose({ folderId: event.target.value })}
        >
          <option value="">{localized("(don't move)")}</option>
          {folders.map(({ id, shownName }) => (
            <option key={id} value={id} dir="auto">
              {shownName}
            </option>
          ))}
        </select>
      </label>
      <div className="actions">
        {actionBox('moveToTrash', localized('Move to Trash'))}
        {actionBox('markAsRead', localized('Mark as Read'))}
        {actionBox('star', localized('Star'))}
      </div>

      <h6 id="rule-name">{localized('Name')}</h6>
      <input
        type="text"
        aria-labelledby="rule-name"
        dir="auto"
        value={typedName ?? name}
        onChange={event => setTypedName(event.target.value)}
      />
      <CheckBox isTicked={appliesToExisting} onChange={setAppliesToExisting}>
        {localized('Also run on mail already in this mailbox')}
      </CheckBox>
      {error && (
        <p className="error" role="alert">
          {error}
        </p>
      )}
      <p className="note">
        {localized(
          'The rule runs automatically on new mail — on the mail server when possible, so it works even while Quenby is closed. You can edit it later in Preferences → Mail Rules.',
        )}
      </p>
      <footer>
        <button type="button" className="btn" onClick={() => Actions.closeModal()}>
          {localized('Cancel')}
        </button>
        <button className="btn btn-emphasis">{localized('Create Rule')}</button>
      </footer>
    </form>
  );
}
CreateRuleDialog.displayName = 'CreateRuleDialog';

interface ConditionRowProps {
  readonly condition: OfferedCondition;
  readonly onChange: (condition: OfferedCondition) => void;
}

function ConditionRow({ condition, onChange }: ConditionRowProps) {
  const { label, isTicked, value } = condition;
  return (
    <div className={isTicked ? 'condition' : 'condition is-off'}>
      <CheckBox
        isTicked={isTicked}
        onChange={ticked => onChange({ ...condition, isTicked: ticked })}
      >
        {label}
      </CheckBox>
      <input
        type="text"
        aria-label={label}
        dir="auto"
        value={value}
        onChange={event => onChange({ ...condition, isTicked: true, value: event.target.value })}
      />
    </div>
  );
}

interface CheckBoxProps {
  readonly isTicked: boolean;
  readonly onChange: (isTicked: boolean) => void;
  readonly children: ReactNode;
}

function CheckBox({ isTicked, onChange, children }: CheckBoxProps) {
  return (
    <label>
      <input type="checkbox" checked={isTicked} onChange={() => onChange(!isTicked)} />
      {children}
    </label>
  );
}

/** Where the account's mail can go. */
function targetsOf(accountId: string) {
  return CategoryStore.categories(accountId)
    .filter(category => !category.isLockedCategory() && !['trash', 'spam'].includes(category.role))
    .toSorted((a, b) => a.shownName.localeCompare(b.shownName, systemLanguage));
}
