import { useEffect, useState } from 'react';
import type { APIError } from '../flux/errors';
import { localized } from '../intl';
import { isBrowser } from '../platform/current-platform';
import { addOnThisComputer } from '../services/hosted-mailboxes/mailbox-sync';
import {
  addToMyMail,
  fetchAvailable,
  type AvailableMailbox,
} from '../services/hosted-mailboxes/mailbox-lists';

/** The person's mailboxes at the hosted service that are not in their mail yet. Mostly there are none. */
export function AddMailboxPicker() {
  const [available, setAvailable] = useState<readonly AvailableMailbox[]>([]);
  const [busyId, setBusyId] = useState<number | null>(null);
  const [error, setError] = useState<string | null>(null);
  const load = async () => setAvailable(await fetchAvailable().catch(() => []));
  useEffect(() => void load(), []);
  if (available.length === 0) return null;

  const add = async ({ id, emailAddress }: AvailableMailbox) => {
    setBusyId(id);
    setError(null);
    try {
      await addToMyMail(id);
      if (isBrowser()) {
        // The page asks for the mailboxes when it starts.
        location.reload();
        return;
      }
      await addOnThisComputer(emailAddress);
      await load();
    } catch (failure) {
      const { serverMessage, message } = failure as APIError;
      setError(serverMessage || message || localized('That mailbox could not be added.'));
    } finally {
      setBusyId(null);
    }
  };

  return (
    <section className="settings-section add-mailbox-picker">
      <h6>{localized('Add mailbox')}</h6>
      <div className="settings">
        <p>{localized('Mailboxes you run on Kestova that are not in your mail yet.')}</p>
        <ul>
          {available.map(mailbox => (
            <li key={mailbox.id}>
              <span>
                {mailbox.emailAddress}
                {mailbox.account && <span className="owner"> · {mailbox.account}</span>}
              </span>
              <button
                className="btn btn-small"
                disabled={busyId !== null}
                onClick={() => void add(mailbox)}
              >
                {mailbox.id === busyId ? localized('Adding…') : localized('Add')}
              </button>
            </li>
          ))}
        </ul>
        {error && (
          <p className="error" role="alert">
            {error}
          </p>
        )}
      </div>
    </section>
  );
}
AddMailboxPicker.displayName = 'AddMailboxPicker';
