import { useEffect } from 'react';
import { pressable } from 'quenby-component-kit';
import {
  IdentityStore,
  KestovaMailboxes,
  QuenbyAPIRequest,
  localized,
  type APIError,
} from 'quenby-exports';
import { OnboardingActions } from '../onboarding-actions';
import { addAccounts, buildAccounts } from './add-mailboxes';
import { KestovaMark } from './kestova-mark';
import { MailboxChoice } from './mailbox-choice';
import { usePageState } from './use-page-state';

type AvailableMailbox = KestovaMailboxes.AvailableMailbox;

interface MailboxesState {
  readonly phase: 'loading' | 'adding' | 'choose' | 'empty' | 'error';
  readonly message: string | null;
  readonly available: readonly AvailableMailbox[];
  /** The ids of those that are ticked. */
  readonly chosen: readonly number[];
}

/** For somebody who is signed in: adds their mailboxes, or those that they choose. */
export function PageKestovaMailboxes() {
  const [{ phase, message, available, chosen }, change] = usePageState<MailboxesState>({
    phase: 'loading',
    message: null,
    available: [],
    chosen: [],
  });

  const load = async () => {
    change({ phase: 'loading', message: null });
    if (!IdentityStore.identity()) {
      OnboardingActions.moveToPage('welcome');
      return;
    }
    try {
      const mailboxes = await KestovaMailboxes.fetchServerMailboxes();
      const removed = KestovaMailboxes.removedMailboxes();
      const wanted = mailboxes.filter(({ accountId }) => !removed.includes(accountId));
      if (wanted.length > 0) {
        await addAll(wanted);
        return;
      }
      // They have removed the last one, perhaps because somebody else gets this computer.
      if (mailboxes.length > 0) {
        await signOut();
        return;
      }
      const found = await KestovaMailboxes.fetchAvailable().catch(() => []);
      change({ phase: found.length > 0 ? 'choose' : 'empty', available: found, chosen: [] });
    } catch (error) {
      const { statusCode } = error as APIError;
      if (statusCode === 401 || statusCode === 409) {
        await forgetPerson();
        return;
      }
      change({
        phase: 'error',
        message: localized('Kestova could not be reached just now. Try again in a minute.'),
      });
    }
  };
  useEffect(() => void load(), []);

  const addAll = async (mailboxes: readonly KestovaMailboxes.HostedMailbox[]) => {
    change({ phase: 'adding' });
    const { accounts, failed } = await buildAccounts(mailboxes);
    if (accounts.length > 0) {
      await addAccounts(accounts);
      return;
    }
    const names = failed.join(', ') || localized('your mailboxes');
    change({
      phase: 'error',
      message: localized('Not added this time: %@. Try again in a minute.', names),
    });
  };

  const addChosen = async () => {
    const wanted = available.filter(({ id }) => chosen.includes(id));
    change({ phase: 'adding', message: null });
    const refusals = await askForMailboxes(wanted);
    const addresses = wanted.map(({ emailAddress }) => emailAddress.toLowerCase());
    // Whatever keeps the list away, the person can choose again.
    const all = await KestovaMailboxes.fetchServerMailboxes().catch(() => []);
    const ready = all.filter(one => addresses.includes(one.emailAddress.toLowerCase()));
    if (ready.length > 0) {
      await addAll(ready);
      return;
    }
    const refused = localized('Not added: %@', refusals.join('; '));
    const text = refusals.length > 0 ? refused : localized('That mailbox could not be added.');
    change({ phase: 'choose', message: text });
  };

  const signOut = async () => {
    const request = { server: 'identity', method: 'POST', path: '/v1/auth/logout' } as const;
    // Without an answer the person is signed out here all the same.
    await QuenbyAPIRequest.makeRequest(request).catch(() => {});
    await forgetPerson();
  };

  return (
    <section className="page PageKestova">
      <KestovaMark />
      <h1>{localized('Your mailboxes')}</h1>
      {phase === 'loading' && (
        <p className="message" role="status">
          {localized('Checking your mailboxes…')}
        </p>
      )}
      {phase === 'adding' && (
        <p className="message" role="status">
          {localized('Adding your mailboxes…')}
        </p>
      )}
      {phase === 'choose' && (
        <MailboxChoice
          available={available}
          chosen={chosen}
          message={message}
          onChoose={ids => change({ chosen: ids })}
          onAdd={addChosen}
        />
      )}
      {phase === 'empty' && (
        <>
          <p className="message">
            <strong>{localized('No mailboxes yet.')}</strong>
            <br />
            {localized(
              'Ask whoever runs your email to give you access to a mailbox. It appears here as soon as they do.',
            )}
          </p>
          <LoadButton label={localized('Check again')} onPress={load} />
        </>
      )}
      {phase === 'error' && (
        <>
          <p className="message error" role="alert">
            {message}
          </p>
          <LoadButton label={localized('Try again')} onPress={load} />
        </>
      )}
      {phase !== 'adding' && (
        <a className="other-way" {...pressable(() => void signOut())}>
          {localized('Sign out')}
        </a>
      )}
    </section>
  );
}

interface LoadButtonProps {
  readonly label: string;
  onPress(): Promise<void>;
}

function LoadButton({ label, onPress }: LoadButtonProps) {
  return (
    <button className="btn btn-large btn-emphasis" onClick={() => void onPress()}>
      {label}
    </button>
  );
}

async function forgetPerson() {
  await IdentityStore.saveIdentity(null);
  OnboardingActions.moveToPage('welcome');
}

/** Gives what the service says of those that it refuses. */
async function askForMailboxes(wanted: readonly AvailableMailbox[]): Promise<readonly string[]> {
  const refusals: string[] = [];
  for (const { id, emailAddress } of wanted) {
    try {
      await KestovaMailboxes.addToMyMail(id);
    } catch (error) {
      const { serverMessage } = error as APIError;
      refusals.push(serverMessage ? `${emailAddress}: ${serverMessage}` : emailAddress);
    }
  }
  return refusals;
}
