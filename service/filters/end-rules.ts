import { fetchScripts, publishQuenbyScript } from '../../app/src/browser/managesieve/operations';
import type { ServerScript, SieveLogin } from '../../app/src/platform/managesieve';
import { SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { keepsNoFilters } from '../../app/src/sieve/no-filter-server';
import {
  isSameScript,
  QUENBY_SCRIPT_NAME,
  runningQuenbyScript,
} from '../../app/src/sieve/quenby-script';
import { localized } from '../language/localized';
import type { Mailbox } from '../mailboxes/mailboxes';
import type { Service } from '../service';
import { filterLogin } from './filter-login';
import { inTurn } from './filter-turns';
import { rulesForMailbox } from './rules-of-mailbox';

const FORWARDS = /^[^#\n]*\bredirect\b/m;

/**
 * For a mailbox that somebody loses: ends the rules on its mail server, where their forwards would go on for
 * ever. Nobody can tell whose they are. Resolves with what those who stay should know.
 */
export function prepareEndOfRules(
  service: Service,
  { id }: Mailbox,
): () => Promise<string | undefined> {
  // The mailbox goes with its last person, and the password with it.
  const login = filterLogin(service, id);
  return async () => {
    if (service.mailboxes.get(id)) service.rulesToEnd.lookAgainAt(id);
    try {
      const other = await inTurn(id, () => leaveRulesOfOthers(service, id, login));
      return (
        other &&
        localized('The script “%@” on the mail server forwards mail. Is it yours?', other.name)
      );
    } catch (error) {
      const { message } = error as Error;
      return keepsNoFilters(message)
        ? undefined
        : localized('Rules may still run on the mail server: %@', message);
    }
  };
}

/**
 * Ends what runs, and goes on with the rules of those who may use the mailbox: in between nobody would forward
 * their mail. Returns the script of another program that forwards mail, if one is active.
 */
export async function leaveRulesOfOthers(
  service: Service,
  mailboxId: string,
  login: SieveLogin,
): Promise<ServerScript | undefined> {
  // First of all: the server may refuse the others.
  await replaceRules(login, () => SCRIPT_WITHOUT_RULES);
  return replaceRules(login, can => {
    const rules = rulesForMailbox(service, mailboxId, can);
    if (rules) service.publishedRules.note(mailboxId, rules);
    return rules?.script ?? SCRIPT_WITHOUT_RULES;
  });
}

/** Returns the script of another program that forwards mail, if one is active. */
export async function replaceRules(
  login: SieveLogin,
  scriptFor: (capabilities: string) => string,
): Promise<ServerScript | undefined> {
  const { scripts, capabilities } = await fetchScripts(login);
  const running = runningQuenbyScript(scripts);
  const script = scriptFor(capabilities['SIEVE'] ?? '');
  // Empty, not deleted: the script of another program may include it, and would no longer run.
  if (running !== null && !isSameScript(running, script)) await publishQuenbyScript(login, script);
  return scripts.find(
    ({ name, active, body }) => active && name !== QUENBY_SCRIPT_NAME && FORWARDS.test(body ?? ''),
  );
}
