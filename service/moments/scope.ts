import type { PersonExchange } from '../http/exchange';
import { notFound } from '../http/refusal';

/**
 * Whose account is meant: "" for a mailbox of this service, which several people can use; else the person who
 * speaks of an account of their own.
 */
export interface Scope {
  readonly owner: string;
  readonly accountId: string;
}

/** An account that is none of our mailboxes belongs to whoever speaks of it. Fails for a mailbox of others. */
export function scopeOf({ service, session, parts }: PersonExchange): Scope {
  const accountId = parts['account']!;
  if (!service.mailboxes.get(accountId)) return { owner: session.personId, accountId };
  if (!service.mailboxes.ofPerson(session.personId, accountId)) throw notFound();
  return { owner: '', accountId };
}

/**
 * The same for what all devices share. Those that reach the mail server by themselves have another id for the
 * mailbox, but mean the same mail by its address.
 */
export function sharedScopeOf(exchange: PersonExchange, emailAddress: string): Scope {
  const scope = scopeOf(exchange);
  if (scope.owner === '' || emailAddress === '') return scope;
  const { service, session } = exchange;
  const mailbox = service.mailboxes.named(emailAddress);
  const isTheirs = mailbox && service.mailboxes.ofPerson(session.personId, mailbox.id);
  if (isTheirs) return { owner: '', accountId: mailbox.id };
  return { owner: session.personId, accountId: emailAddress.trim().toLowerCase() };
}

/** Whether the person still has the right to all that they listen to. It can go meanwhile. */
export function isStillTheirs({ service, session }: PersonExchange, scope: Scope): boolean {
  const { owner, accountId } = scope;
  if (!service.sessions.has(session.id)) return false;
  return owner !== '' || service.mailboxes.ofPerson(session.personId, accountId) !== undefined;
}
