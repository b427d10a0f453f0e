import type { FolderJSON } from '../../engine/model-json';
import { compileRulesToSieve, SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { EngineDatabase } from '../mail/engine-database';
import type { Mailbox } from '../mailboxes/mailboxes';
import type { Service } from '../service';

type MailRules = Parameters<typeof compileRulesToSieve>[0];

interface WhoseRules {
  readonly personId: string;
  readonly mailbox: Mailbox;
  /** What scripts may use on the mail server. */
  readonly can: string;
}

/**
 * The rules of one of those who may use a mailbox: of whoever had the place on the mail server, or else of whoever
 * has changed theirs last. Undefined when nobody has any that could run there.
 */
export function rulesForMailbox(
  service: Service,
  mailboxId: string,
  can: string,
): { personId: string; script: string } | undefined {
  const { mailboxes, mailRules, publishedRules } = service;
  const mailbox = mailboxes.get(mailboxId);
  if (!mailbox) return undefined;
  const first = publishedRules.get(mailboxId)?.personId;
  const changedAt = (id: string) => mailRules.get(id, mailbox.emailAddress).updatedAt ?? '';
  return mailboxes
    .peopleOf(mailboxId)
    .sort(
      (a, b) =>
        Number(b === first) - Number(a === first) || changedAt(b).localeCompare(changedAt(a)),
    )
    .map(personId => ({ personId, script: scriptOfPerson(service, { personId, mailbox, can }) }))
    .find(({ script }) => script !== SCRIPT_WITHOUT_RULES);
}

/**
 * A person's rules as their own clients would publish them. Without any when these name folders that are not known
 * here.
 */
export function scriptOfPerson(
  { mailRules, folder }: Service,
  { personId, mailbox, can }: WhoseRules,
): string {
  const { rules } = mailRules.get(personId, mailbox.emailAddress);
  if (rules.length === 0) return SCRIPT_WITHOUT_RULES;
  // Read by itself: a command beside the service has no part in its engines.
  const folders = new EngineDatabase(folder.mailFolder(mailbox.id)).folders<FolderJSON>();
  let lacksFolders = false;
  const pathOf = (isMeant: (folder: FolderJSON) => boolean) => {
    lacksFolders ||= folders.length === 0;
    return folders.find(isMeant)?.path ?? null;
  };
  const { script } = compileRulesToSieve(rules as MailRules, {
    capabilities: can,
    resolveFolderPath: id => pathOf(folder => folder.id === id),
    resolveRolePath: role => pathOf(folder => folder.role === role),
  });
  return lacksFolders ? SCRIPT_WITHOUT_RULES : script;
}
