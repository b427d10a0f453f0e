import type { ServerScripts } from '../../app/src/platform/managesieve';
import { SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { isSameScript, runningQuenbyScript } from '../../app/src/sieve/quenby-script';
import type { MailboxExchange } from '../http/exchange';
import { scriptOfPerson } from './rules-of-mailbox';

/**
 * The address of somebody else whose rules run on the mail server: who came first keeps the place. Undefined
 * when they no longer have the mailbox in their mail, where they could end these rules, and when it is not known
 * who has published what runs.
 */
export function otherOwnerOfRules(
  { service, session, mailbox }: MailboxExchange,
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
  const isOther = ownerId !== session.personId && service.mailboxes.ofPerson(ownerId, mailbox.id);
  return isOther ? service.people.get(ownerId)?.emailAddress : undefined;
}
