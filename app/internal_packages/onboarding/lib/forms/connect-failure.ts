import { DrovanError, localized } from 'quenby-exports';
import type { SetupProvider } from '../setup-providers';
import { wishAfterRefusal, wishWithoutServer, type FailedAccount } from './provider-wish';

/** Where and how it was tried to connect. */
export interface ConnectAttempt {
  /** The page asked for the address and password only; the servers were looked up. */
  readonly isBasicPage: boolean;
  readonly isReconnecting: boolean;
  readonly isOtherProvider: boolean;
  readonly account: FailedAccount & { readonly provider: string };
  readonly setupProvider: SetupProvider;
}

/** What the page says of a failure. */
export interface ShownFailure {
  readonly errorMessage: string;
  readonly errorFieldNames: readonly string[];
  /** For whoever wants to know more. */
  readonly errorLog: string;
}

/** The message itself is in the person's language. */
const englishWordsOf = (error: Error) =>
  error instanceof DrovanError ? error.englishMessage : error.message;

/** Whether a server did not accept the name or the password. */
export function isSignInFailure(error: Error): boolean {
  return /auth|login|password|credential/i.test(englishWordsOf(error));
}

/** `showsServers`: those that were looked up may be wrong, and the person should see them. */
export function outcomeOfFailure(
  error: Error,
  attempt: ConnectAttempt,
): { readonly showsServers: boolean; readonly failure: ShownFailure } {
  const { isBasicPage, isReconnecting, isOtherProvider, account, setupProvider } = attempt;
  const log = error instanceof DrovanError ? error.rawLog : '';
  const isRefusal = isSignInFailure(error);
  // The servers are the right ones, and so is the password: they want to see the person at their site first.
  const isWantedElsewhere = /must sign in via/i.test(englishWordsOf(error));
  const mayHaveWrongServers = (isReconnecting || isOtherProvider) && !isWantedElsewhere;
  const showsServers =
    isBasicPage &&
    account.provider === 'imap' &&
    mayHaveWrongServers &&
    !(isOtherProvider && isRefusal);
  const wish = isRefusal
    ? wishAfterRefusal(account, refusingProtocol(englishWordsOf(error)))
    : showsServers && wishWithoutServer(account);
  const saysMore = isBasicPage && !isReconnecting && isRefusal;
  const advice =
    wish ||
    (saysMore && adviceFor(isOtherProvider)) ||
    (showsServers && isUnknownDomain(error, account) && adviceForUnknownDomain());
  const failure = {
    errorMessage: advice || error.message,
    errorFieldNames: fieldsToBlame(englishWordsOf(error)),
    errorLog: [setupProvider.note, ...(advice ? [error.message] : []), log].join('\n\n'),
  };
  return { showsServers, failure };
}

function adviceFor(isOtherProvider: boolean): string {
  return isOtherProvider
    ? localized(
        'Could not sign in. Check the email address and password. Many providers need an app password for mail apps. At some, IMAP has to be switched on in their settings first.',
      )
    : localized('Could not sign in. Check the email address and password of your Kestova mailbox.');
}

/** Nobody has typed a server yet, and the address may have a letter wrong. */
function isUnknownDomain(error: Error, { mailHosts }: FailedAccount): boolean {
  return mailHosts.length === 0 && /unable to connect/i.test(englishWordsOf(error));
}

const adviceForUnknownDomain = () =>
  localized('No mail server was found for your address. Check its spelling, and your connection.');

function fieldsToBlame(words: string): readonly string[] {
  if (!words.includes('Authentication Error')) return [];
  const protocol = refusingProtocol(words);
  return [`settings.${protocol}_username`, `settings.${protocol}_password`];
}

const refusingProtocol = (words: string) => (/smtp/i.test(words) ? 'smtp' : 'imap');
