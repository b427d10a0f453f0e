/*
 * Shows the sender of a draft and lets the person choose another. ScopedFromField decides which
 * accounts may send, and SenderSelector turns them into a list of addresses, or into plain text
 * when there is nothing to choose. A choice goes to the caller through onChange together with the
 * copies that fit the new account, and then the session is asked to set the account right.
 */
import { ButtonDropdown, InjectedComponentSet, Menu, useStores } from 'quenby-component-kit';
import { AccountStore, localized, type Account, type Contact, withColon } from 'quenby-exports';
import { useRef } from 'react';
import { copiesFor } from './automatic-copies';
import type { DraftProps } from './draft-props';

interface AccountContactFieldProps extends DraftProps {
  /** Who sends the draft so far. Some programs save drafts without anybody. */
  readonly value: Contact | undefined;
  readonly accounts: readonly Account[];
  /**
   * Carries cc and bcc besides the sender, because another account may bring other automatic
   * copies.
   */
  readonly onChange: (change: Partial<Record<'from' | 'cc' | 'bcc', Contact[]>>) => void;
}

const FROM_FIELD_COMPONENTS = { role: 'Composer:FromFieldComponents' };

/** Chooses who sends the draft. A reply stays in the account that its conversation belongs to. */
export function ScopedFromField(props: Omit<AccountContactFieldProps, 'accounts'>) {
  const { accountId, replyToHeaderMessageId, forwardedHeaderMessageId } = props.draft;
  const all = useStores([AccountStore], () => AccountStore.accounts());
  // Once saved, every draft has a conversation, if only its own.
  const isAnswer = Boolean(replyToHeaderMessageId || forwardedHeaderMessageId);
  // With accounts a and b, a reply in a leaves only a to choose from, while a new letter offers
  // both.
  const own = all.filter(({ id }) => id === accountId);
  // If that account has been removed, any other may do.
  const accounts = isAnswer && own.length > 0 ? own : all;
  return <AccountContactField {...props} accounts={accounts} />;
}
ScopedFromField.displayName = 'AccountContactField';

function AccountContactField(props: AccountContactFieldProps) {
  const { value, accounts, draft, session } = props;
  return (
    <div className="composer-participant-field from-field" data-passed-by-tab>
      <div className="composer-field-label">{withColon(localized('From'))}</div>
      <SenderSelector {...props} />
      <InjectedComponentSet
        className="dropdown-component"
        matching={FROM_FIELD_COMPONENTS}
        deferred
        exposedProps={{ draft, session, accounts, draftFromEmail: value?.email }}
      />
    </div>
  );
}

function SenderSelector(props: AccountContactFieldProps) {
  const { value, accounts, draft, session, onChange } = props;
  const dropdown = useRef<ButtonDropdown>(null);
  const current = value ? (
    <Sender contact={value} accountId={draft.accountId} />
  ) : (
    localized('Choose')
  );
  // Plain text is enough only when a sender is set, there is at most one account, it has no
  // aliases, and the sender's address is found among the accounts. A sender whom no account knows
  // must stay replaceable.
  const hasChoice =
    !value ||
    accounts.length > 1 ||
    (accounts[0]?.aliases.length ?? 0) > 0 ||
    !AccountStore.accountForEmail(value.email);
  if (!hasChoice) return <span className="from-single-name">{current}</span>;

  const senders = AccountStore.aliasesFor(accounts);
  // An address that forwards its mail may have an account of its own, and is an alias where the mail arrives.
  const isRepeated = (contact: Contact) =>
    senders.some(({ id, email }) => id !== contact.id && email === contact.email);
  const choose = async (contact: Contact) => {
    // Must come before onChange, since copiesFor learns the former account from the draft. It asks
    // the session for the draft again after its own waiting, so recipients added meanwhile are
    // kept.
    const copies = await copiesFor(contact.accountId, () => session.draft() ?? draft);
    dropdown.current?.toggleDropdown();
    onChange({ from: [contact], ...copies });
    // Comes last, when the draft already has its new sender.
    await session.ensureCorrectAccount();
  };
  return (
    <ButtonDropdown
      ref={dropdown}
      bordered={false}
      primaryItem={current}
      menu={
        <Menu<Contact>
          items={senders}
          itemKey={({ id }) => id}
          itemContent={contact => (
            <>
              <Sender contact={contact} accountId={contact.accountId} />
              {isRepeated(contact) && ` (${AccountStore.accountForId(contact.accountId)?.label})`}
            </>
          )}
          onSelect={contact => void choose(contact)}
        />
      }
    />
  );
}

interface SenderProps {
  readonly contact: Contact;
  readonly accountId: string;
}

function Sender({ contact, accountId }: SenderProps) {
  const color = AccountStore.accountForSender(contact, accountId)?.color;
  return (
    <span
      className="sender"
      style={color ? { borderInlineStart: `8px solid ${color}`, paddingInlineStart: 8 } : undefined}
    >
      {String(contact)}
    </span>
  );
}
