import {
  NoFilterServer,
  Platform,
  filterServerFor,
  isWithoutFilters,
  summarizeSieveScript,
  type Account,
  type SieveRuleSummary,
} from 'quenby-exports';

/** What the mail server of an account does with mail by itself. */
export interface ServerFilters {
  readonly rules: readonly SieveRuleSummary[];
  readonly activeScript: string;
  readonly inactiveScripts: readonly string[];
}

/** Null for a server that keeps none, "failed" or "untrusted" when it should have told. */
export type LoadedFilters = ServerFilters | null | 'failed' | 'untrusted';

const known = new Map<string, ServerFilters | null>();

/** As they were loaded last; undefined when they never were. */
export function knownServerFilters({ id }: Account): LoadedFilters | undefined {
  return known.get(id);
}

export async function loadServerFilters(account: Account): Promise<LoadedFilters> {
  known.delete(account.id);
  try {
    known.set(account.id, await read(account));
  } catch (cause) {
    const error = cause as Error;
    if (Platform.isBrowser()) warn('Sieve state', account, error);
    else if (!(error instanceof NoFilterServer)) warn('ManageSieve', account, error);
    // Only the words of the failure reach a page, and all of this kind name the certificate.
    if (/certificate/i.test(error.message)) return 'untrusted';
    if (!isWithoutFilters(error)) return 'failed';
    known.set(account.id, null);
  }
  return known.get(account.id)!;
}

async function read(account: Account): Promise<ServerFilters> {
  const server = await filterServerFor(account);
  const { activeScript, inactiveScripts } = await server.state();
  return {
    rules: activeScript ? summarizeSieveScript(activeScript) : [],
    activeScript,
    inactiveScripts,
  };
}

function warn(what: string, { emailAddress }: Account, { message }: Error): void {
  console.warn(`${what} unavailable for ${emailAddress}: ${message}`);
}
