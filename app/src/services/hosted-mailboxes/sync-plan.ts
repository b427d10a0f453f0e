import type { MailboxLinks } from './mailbox-links';
import type { HostedMailbox } from './mailbox-lists';

/** An account of this computer. */
export interface LocalMailbox {
  readonly id: string;
  readonly emailAddress: string;
  /** Whether its mail comes through the hosted service. */
  readonly kestovaHosted: boolean;
}

export interface SyncPlan {
  readonly link: readonly { readonly localId: string; readonly serverId: string }[];
  readonly add: readonly HostedMailbox[];
  /** Ids of accounts here. */
  readonly remove: readonly string[];
}

/**
 * What it takes for the accounts here to be those that the service lists. One that the person has set up
 * by hand is neither removed nor doubled.
 *
 * @param removed the service's ids of those that the person does not want here
 */
export function planSync(
  local: readonly LocalMailbox[],
  linked: MailboxLinks,
  server: readonly HostedMailbox[],
  removed: readonly string[] = [],
): SyncPlan {
  const serverIds = new Set(server.map(({ accountId }) => accountId));
  const linkedServerIds = new Set(Object.values(linked));
  const byAddress = new Map(local.map(one => [one.emailAddress.toLowerCase(), one]));

  const unlinked = server
    .filter(({ accountId }) => !linkedServerIds.has(accountId))
    .map(mailbox => ({ mailbox, known: byAddress.get(mailbox.emailAddress.toLowerCase()) }));
  return {
    link: unlinked.flatMap(({ mailbox, known }) =>
      known?.kestovaHosted && !linked[known.id]
        ? [{ localId: known.id, serverId: mailbox.accountId }]
        : [],
    ),
    add: unlinked
      .filter(({ mailbox, known }) => !known && !removed.includes(mailbox.accountId))
      .map(({ mailbox }) => mailbox),
    remove: local
      .filter(({ kestovaHosted }) => kestovaHosted)
      .map(({ id }) => id)
      .filter(id => linked[id] !== undefined && !serverIds.has(linked[id])),
  };
}
