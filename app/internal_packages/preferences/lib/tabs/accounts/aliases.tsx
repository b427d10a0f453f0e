import { EditableList } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { useState } from 'react';
import { SettingsSection } from '../../settings-section';
import type { AccountUnderEdit } from './account-changes';
import { aliasText } from './alias-text';

/** Stands for the account's own name and address. */
const NO_ALIAS = 'None';

/** Further names and addresses to send mail with, and the one that new messages get. */
export function Aliases({ account, save }: Omit<AccountUnderEdit, 'change'>) {
  const { aliases, defaultAlias, emailAddress } = account;
  const [selected, setSelected] = useState<string | null>(null);
  const domain = emailAddress.slice(emailAddress.lastIndexOf('@') + 1);
  /** @param next what stands there now; none when it was removed */
  const replace = (index: number, ...next: string[]) =>
    save({
      aliases: aliases.toSpliced(index, 1, ...next),
      defaultAlias: defaultAlias === aliases[index] ? (next[0] ?? null) : defaultAlias,
    });
  const edit = (typed: string, index: number) => {
    const alias = aliasText(typed, account);
    setSelected(alias);
    replace(index, alias);
  };
  return (
    <SettingsSection title={localized('Aliases')}>
      <div className="platform-note">
        {localized(
          'You may need to configure aliases with your mail provider (Outlook, Gmail) before using them.',
        )}
      </div>
      <div className="platform-note">
        {localized(
          'To answer mail that another address forwards to this mailbox, add that address here.',
        )}
      </div>
      <EditableList<string>
        className="aliases"
        showEditIcon
        items={aliases}
        selected={selected}
        onSelectItem={setSelected}
        createInputProps={{ placeholder: aliasText(`alias@${domain}`, account) }}
        onItemCreated={text => save({ aliases: [...aliases, aliasText(text, account)] })}
        onItemEdited={(text, _alias, index) => edit(text, index)}
        onDeleteItem={(_alias, index) => replace(index)}
      />
      {aliases.length > 0 && <DefaultSender account={account} save={save} />}
    </SettingsSection>
  );
}

function DefaultSender({ account, save }: Omit<AccountUnderEdit, 'change'>) {
  const { name, emailAddress, aliases, defaultAlias } = account;
  return (
    <label className="default-alias">
      {localized('Default for new messages:')}
      <select
        value={defaultAlias ?? NO_ALIAS}
        onChange={({ target }) =>
          save({ defaultAlias: target.value === NO_ALIAS ? null : target.value })
        }
      >
        <option value={NO_ALIAS} dir="auto">{`${name} <${emailAddress}>`}</option>
        {[...new Set(aliases)].map(alias => (
          <option key={alias} value={alias} dir="auto">
            {alias}
          </option>
        ))}
      </select>
    </label>
  );
}
