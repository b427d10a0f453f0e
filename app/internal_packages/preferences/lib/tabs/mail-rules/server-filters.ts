import {
  NoFilterServer,
  Platform,
  filterServerFor,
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

/** Null for a server that doesn't tell. */
const known = new Map<string, ServerFilters | null>();

/** As they were loaded last; undefined when they never were. */
export function knownServerFilters({ id }: Account): ServerFilters | null | undefined {
  return known.get(id);
}

export async function loadServerFilters(account: Account): Promise<ServerFilters | null> {
  const filters = await read(account).catch((error: Error) => {
    // Nothing is wrong with an account that has no such server.
    if (Platform.isBrowser()) warn('Sieve state', account, error);
    else if (!(error instanceof NoFilterServer)) warn('ManageSieve', account, error);
    return null;
  });
  known.set(account.id, filters);
  return filters;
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
