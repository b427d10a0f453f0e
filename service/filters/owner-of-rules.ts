import { fetchScripts } from '../../app/src/browser/managesieve/operations';
import type { ServerScripts, SieveLogin } from '../../app/src/platform/managesieve';
import { SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { isSameScript, runningQuenbyScript } from '../../app/src/sieve/quenby-script';
import type { Mailbox } from '../mailboxes/mailboxes';
import type { Service } from '../service';
import { scriptOfPerson } from './rules-of-mailbox';

interface WhoseMailbox {
  readonly service: Service;
  readonly personId: string;
  readonly mailbox: Mailbox;
}

/**
 * The address of somebody else whose rules run on the mail server: who came first keeps the place. Undefined
 * when they no longer have the mailbox in their mail, where they could end these rules, and when it is not known
 * who has published what runs.
 */
export function otherOwnerOfRules(
  { service, personId: askerId, mailbox }: WhoseMailbox,
  { scripts, capabilities }: ServerScripts,
): string | undefined {
  const running = runningQuenbyScript(scripts);
  if (running === null || isSameScript(running, SCRIPT_WITHOUT_RULES)) return undefined;
  const noted = service.publishedRules.get(mailbox.id);
  const isNoted = noted !== undefined && isSameScript(noted.script, running);
  const ownerId = service.mailboxes.peopleOf(mailbox.id).find(personId =>
    isNoted
      ? personId === noted.personId
      : // Published past the service by a desktop, or by an earlier version, which noted nobody.
        isSameScript(
          scriptOfPerson(service, { personId, mailbox, can: capabilities['SIEVE'] ?? '' }),
          running,
        ),
  );
  if (ownerId === undefined) return undefined;
  if (!isNoted) service.publishedRules.note(mailbox.id, { personId: ownerId, script: running });
  const isOther = ownerId !== askerId && service.mailboxes.ofPerson(ownerId, mailbox.id);
  return isOther ? service.people.get(ownerId)?.emailAddress : undefined;
}

/**
 * Has the person's rules published, unless somebody else's run there. Fails then, for clients that have not asked
 * before, or a moment too early. Only in turn.
 *
 * @param publish resolves with false when the mail server has not taken them
 */
export async function publishAsOwner(
  who: WhoseMailbox,
  { login, script }: { readonly login: SieveLogin; readonly script: string },
  publish: () => Promise<unknown>,
): Promise<void> {
  const { service, personId, mailbox } = who;
  // At first: the right to the mailbox can go meanwhile, and these rules with it.
  const at = Date.now();
  const rulesOf = otherOwnerOfRules(who, await fetchScripts(login));
  if (rulesOf !== undefined) throw new Error(`The mail server has the rules of ${rulesOf}`);
  if ((await publish()) === false) return;
  service.rulesToEnd.notePublished(mailbox.id, { script, at });
  service.publishedRules.note(mailbox.id, { personId, script });
}
