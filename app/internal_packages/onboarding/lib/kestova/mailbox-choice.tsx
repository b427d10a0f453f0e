import { localized, type KestovaMailboxes } from 'quenby-exports';

type AvailableMailbox = KestovaMailboxes.AvailableMailbox;

interface MailboxChoiceProps {
  readonly available: readonly AvailableMailbox[];
  /** The ids of those that are ticked. */
  readonly chosen: readonly number[];
  /** Why the last choice came to nothing. */
  readonly message: string | null;
  onChoose(ids: readonly number[]): void;
  onAdd(): Promise<void>;
}

export function MailboxChoice({ available, chosen, message, onChoose, onAdd }: MailboxChoiceProps) {
  const toggle = (id: number) =>
    onChoose(chosen.includes(id) ? chosen.filter(one => one !== id) : [...chosen, id]);
  return (
    <>
      <p className="message">
        {localized(
          'You are signed in. There are no mailboxes in your mail yet — choose the ones to add. You can add more later in Preferences › Accounts.',
        )}
      </p>
      <div className="mailbox-choice">
        {available.map(({ id, emailAddress, account }) => (
          <label key={id}>
            <input type="checkbox" checked={chosen.includes(id)} onChange={() => toggle(id)} />
            <span>
              {emailAddress}
              {account && <span className="owner"> · {account}</span>}
            </span>
          </label>
        ))}
      </div>
      {message && (
        <p className="message error" role="alert">
          {message}
        </p>
      )}
      <button
        className="btn btn-large btn-emphasis"
        disabled={chosen.length === 0}
        onClick={() => void onAdd()}
      >
        {localized('Add selected')}
      </button>
    </>
  );
}
