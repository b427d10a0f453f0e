import { useStores } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { Store } from './contacts-window-store';
import { toggleSuggestions, useAccountsWithoutSuggestions } from './found-in-mail-setting';

/** Turns the suggestions from an account's mail off and on. */
export function FoundInMailEnabledBar() {
  const perspective = useStores([Store], () => Store.perspective());
  const accountsWithout = useAccountsWithoutSuggestions();
  if (perspective.type !== 'found-in-mail') return null;
  const { accountId } = perspective;
  return (
    <div className="found-in-mail-bar">
      <span>
        {localized(
          `Contacts you've emailed appear here and Quenby can suggest them when composing new messages.`,
        )}
      </span>
      <button type="button" className="btn" onClick={() => toggleSuggestions(accountId)}>
        {accountsWithout.includes(accountId) ? localized('Enable') : localized('Disable')}
      </button>
    </div>
  );
}
FoundInMailEnabledBar.displayName = 'FoundInMailEnabledBar';
