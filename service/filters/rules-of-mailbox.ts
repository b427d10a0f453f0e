import type { FolderJSON } from '../../engine/model-json';
import { compileRulesToSieve, SCRIPT_WITHOUT_RULES } from '../../app/src/sieve/compile-rules';
import { EngineDatabase } from '../mail/engine-database';
import type { Service } from '../service';

type MailRules = Parameters<typeof compileRulesToSieve>[0];

/**
 * The rules of those who may use a mailbox, as their own clients would publish them: the list that was changed
 * last. Empty when nobody has any, or when they name folders that are not known here.
 */
export function scriptForMailbox(
  service: Service,
  mailboxId: string,
  capabilities: string,
): string {
  const { mailboxes, mailRules, folder } = service;
  const { emailAddress = '' } = mailboxes.get(mailboxId) ?? {};
  const [latest] = mailboxes
    .peopleOf(mailboxId)
    .map(personId => mailRules.get(personId, emailAddress))
    .filter(({ rules }) => rules.length > 0)
    .sort((a, b) => (a.updatedAt! < b.updatedAt! ? 1 : -1));
  if (!latest) return SCRIPT_WITHOUT_RULES;
  // Read by itself: a command beside the service has no part in its engines.
  const folders = new EngineDatabase(folder.mailFolder(mailboxId)).folders<FolderJSON>();
  let lacksFolders = false;
  const pathOf = (isMeant: (folder: FolderJSON) => boolean) => {
    lacksFolders ||= folders.length === 0;
    return folders.find(isMeant)?.path ?? null;
  };
  const { script } = compileRulesToSieve(latest.rules as MailRules, {
    capabilities,
    resolveFolderPath: id => pathOf(folder => folder.id === id),
    resolveRolePath: role => pathOf(folder => folder.role === role),
  });
  return lacksFolders ? SCRIPT_WITHOUT_RULES : script;
}
