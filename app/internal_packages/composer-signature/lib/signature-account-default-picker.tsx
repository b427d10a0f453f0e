/*
 * Shows for how many sender addresses a signature is the default, with a menu to check or uncheck
 * each. The count and the check marks both come from `defaults`, which maps an address to a
 * signature id; a toggle only sends an action and changes nothing here.
 */
import { MultiselectDropdown } from 'quenby-component-kit';
import { Actions, localized, type Contact } from 'quenby-exports';

interface SignatureAccountDefaultPickerProps {
  readonly signatureId: string;
  readonly senders: readonly Contact[];
  readonly defaults: Readonly<Record<string, string | null>>;
}

/** Chooses the addresses whose new drafts get this signature. */
export function SignatureAccountDefaultPicker(props: SignatureAccountDefaultPickerProps) {
  const { signatureId, senders, defaults } = props;
  // The table holds one id for an address, so no address can have two default signatures.
  const isDefault = ({ email }: Contact) => defaults[email] === signatureId;
  // Defaults of addresses that are not among `senders` do not count.
  const count = senders.filter(isDefault).length;
  return (
    <div className="signature-defaults">
      {`${localized('Default for:')} `}
      <MultiselectDropdown<Contact>
        attachment="right"
        buttonText={count === 1 ? localized('1 Account') : localized('%@ Accounts', count)}
        items={senders}
        itemKey={({ id }) => id}
        itemContent={({ email }) => email}
        itemChecked={isDefault}
        onToggleItem={({ email }) => Actions.toggleAccount(email)}
      />
    </div>
  );
}
SignatureAccountDefaultPicker.displayName = 'SignatureAccountDefaultPicker';
