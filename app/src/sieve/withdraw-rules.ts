import type { Account } from '../flux/models/account';
import { isKestovaHosted } from '../services/hosted-mailboxes/is-kestova-hosted';
import { SCRIPT_WITHOUT_RULES } from './compile-rules';
import { filterServerFor } from './filter-server';
import { forgetPublishedScript, publishedScript } from './published-script';
import { isSameScript } from './quenby-script';

/**
 * Ends the rules of an account that is being removed on its mail server, where forwards would go on for
 * ever. Never fails, and touches no script that this client has not published.
 */
export async function withdrawRules(account: Account): Promise<void> {
  try {
    const { id: accountId, settings } = account;
    const published = publishedScript({ accountId, host: settings.imap_host ?? '' });
    if (published === null) return;
    // The mailbox stays with the service, where the person's other computers and browsers need its rules. It
    // ends them for whoever loses the mailbox.
    if (isKestovaHosted(account)) return forgetPublishedScript(accountId);
    const server = await filterServerFor(account);
    const { runsQuenbyScript, quenbyScript } = await server.state();
    const isOurs = runsQuenbyScript && isSameScript(quenbyScript ?? published, published);
    // Empty, not deleted: the script of another program may include it, and would no longer run.
    if (isOurs) await server.publish(SCRIPT_WITHOUT_RULES);
    forgetPublishedScript(accountId);
  } catch (error) {
    console.warn(
      `[sieve] rules of a removed account stay on its server: ${(error as Error).message}`,
    );
  }
}
