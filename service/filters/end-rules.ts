import { fetchScripts, publishQuenbyScript } from '../../app/src/browser/managesieve/operations';
import { SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { keepsNoFilters } from '../../app/src/sieve/no-filter-server';
import { runningQuenbyScript } from '../../app/src/sieve/quenby-script';
import type { Mailbox } from '../mailboxes/mailboxes';
import type { Service } from '../service';
import { filterLogin } from './filter-login';

/**
 * For somebody who loses a mailbox: ends the rules on its mail server, where their forwards would go on for
 * ever. Resolves with what went wrong.
 */
export function prepareEndOfRules(
  service: Service,
  personId: string,
  { id, emailAddress }: Mailbox,
): () => Promise<string | undefined> {
  const hasRules = service.mailRules.get(personId, emailAddress).rules.length > 0;
  // The mailbox goes with its last person, and the password with it.
  const login = filterLogin(service, id);
  return async () => {
    if (!hasRules) return undefined;
    try {
      const { scripts } = await fetchScripts(login);
      // Empty, not deleted: the script of another program may include it, and would no longer run. Others who
      // use the mailbox have their own rules published again by their clients.
      if (runningQuenbyScript(scripts)) await publishQuenbyScript(login, SCRIPT_WITHOUT_RULES);
      return undefined;
    } catch (error) {
      const { message } = error as Error;
      return keepsNoFilters(message) ? undefined : message;
    }
  };
}
