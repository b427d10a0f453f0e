import { localized } from '../src/intl';
import { askService } from '../src/services/hosted-service/ask-service';
import { signOut } from '../src/services/hosted-service/sign-out';
import { addToBootCard, appendBootButton, bootButton, setStatus } from './boot-card';

/** A mailbox of the person, as the hosted service lists it. */
export interface MailAccount {
  readonly accountId: string;
  readonly emailAddress: string;
  readonly displayName: string;
}

interface AvailableMailbox {
  readonly id: number;
  readonly emailAddress: string;
  /** The name of the hosted account that it belongs to. */
  readonly account?: string;
}

const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 30_000;

/** Waits for a service that is just being started, or out of reach for a while. */
export async function accountsOfPerson(): Promise<readonly MailAccount[]> {
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
    try {
      return await fetchAccounts();
    } catch (error) {
      setStatus(`${(error as Error).message} ${localized('Trying again…')}`);
      await new Promise(resolve => setTimeout(resolve, pause));
    }
  }
}

/** Fails when the service cannot be reached. */
export async function fetchAccounts(): Promise<readonly MailAccount[]> {
  const refreshed = await listFrom<MailAccount>('/v1/accounts/refresh', { method: 'POST' });
  if (refreshed) return refreshed;
  const response = await askService('/v1/accounts').catch(() => {
    throw new Error(localized('Quenby’s mail service cannot be reached.'));
  });
  // The page is about to load again.
  if (response.status === 401) return new Promise(() => {});
  if (!response.ok) {
    throw new Error(localized('Could not list your mailboxes (%@).', response.status));
  }
  const accounts = await response.json();
  return Array.isArray(accounts) ? accounts : [];
}

/** For somebody without any. Never resolves: every way on loads the page again. */
export async function noMailboxesScreen(): Promise<never> {
  const offered = (await listFrom<AvailableMailbox>('/v1/mailboxes/available')) ?? [];
  if (offered.length > 0) {
    setStatus(
      localized('You are signed in, with no mailboxes in your mail yet. Add the ones you use:'),
    );
    const note = document.createElement('p');
    note.className = 'boot-note';
    const list = document.createElement('div');
    list.className = 'boot-mailboxes';
    list.append(...offered.map(mailbox => buttonToAdd(mailbox, note)));
    addToBootCard(list, note);
  } else {
    setStatus(
      localized(
        'No mailboxes yet. Ask whoever runs your email to give you access to a mailbox, then check again.',
      ),
    );
  }
  appendBootButton(localized('Check again'), () => location.reload());
  appendBootButton(localized('Sign out'), () => void signOut());
  return new Promise(() => {});
}

function buttonToAdd({ id, emailAddress, account }: AvailableMailbox, note: HTMLElement) {
  const label = localized('Add %@', `${emailAddress}${account ? ` (${account})` : ''}`);
  return bootButton(label, async button => {
    button.disabled = true;
    note.textContent = '';
    const failure = await addMailbox(id);
    if (failure === null) {
      location.reload();
      return;
    }
    note.textContent = failure;
    button.disabled = false;
  });
}

/** Null when it was added, else why not. */
async function addMailbox(id: number): Promise<string | null> {
  let response: Response;
  try {
    const body = JSON.stringify({ id });
    response = await askService('/v1/mailboxes/available', { method: 'POST', body });
  } catch {
    return localized('Kestova could not be reached just now. Try again in a minute.');
  }
  if (response.ok) return null;
  const { error } = Object(await response.json().catch(() => null));
  return error || localized('That mailbox could not be added.');
}

/** Null for anything but a list. */
async function listFrom<Item>(path: string, options?: RequestInit): Promise<Item[] | null> {
  try {
    const response = await askService(path, options);
    const list = response.ok ? await response.json() : null;
    return Array.isArray(list) ? list : null;
  } catch {
    return null;
  }
}
