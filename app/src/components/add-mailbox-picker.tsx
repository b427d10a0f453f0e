import { useEffect, useState } from 'react';
import type { APIError } from '../flux/errors';
import { localized } from '../intl';
import { isBrowser } from '../platform/current-platform';
import { addOnThisComputer, fetchRemoved } from '../services/hosted-mailboxes/mailbox-sync';
import {
  addToMyMail,
  fetchAvailable,
  type AvailableMailbox,
} from '../services/hosted-mailboxes/mailbox-lists';

/** `id` is missing where the mailbox is in the person's mail, and was removed from this computer only. */
type MissingMailbox = Omit<AvailableMailbox, 'id'> & Partial<Pick<AvailableMailbox, 'id'>>;

/** The person's mailboxes at the hosted service that are not in their mail here. Mostly there are none. */
export function AddMailboxPicker() {
  const [available, setAvailable] = useState<readonly MissingMailbox[]>([]);
  const [busyAddress, setBusyAddress] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const load = async () => {
    const [offered, removed] = await Promise.all([
      fetchAvailable().catch(() => []),
      fetchRemoved().catch(() => []),
    ]);
    setAvailable([...offered, ...removed]);
  };
  useEffect(() => void load(), []);
  if (available.length === 0) return null;

  const add = async ({ id, emailAddress }: MissingMailbox) => {
    setBusyAddress(emailAddress);
    setError(null);
    try {
      if (id !== undefined) await addToMyMail(id);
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
      setBusyAddress(null);
    }
  };

  return (
    <section className="settings-section add-mailbox-picker">
      <h6>{localized('Add mailbox')}</h6>
      <div className="settings">
        <p>{localized('Mailboxes you run on Kestova that are not in your mail yet.')}</p>
        <ul>
          {available.map(mailbox => (
            <li key={mailbox.emailAddress}>
              <span>
                {mailbox.emailAddress}
                {mailbox.account && <span className="owner"> · {mailbox.account}</span>}
              </span>
              <button
                className="btn btn-small"
                disabled={busyAddress !== null}
                onClick={() => void add(mailbox)}
              >
                {mailbox.emailAddress === busyAddress ? localized('Adding…') : localized('Add')}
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
