import { browserName } from '../people/browser-name';
import { checkOnceRead } from './body';
import type { Exchange, Handler, MailboxExchange, PersonExchange } from './exchange';
import { notFound, Refusal } from './refusal';

export interface Route {
  readonly method: string;
  /** As in "/mail/:mailbox/head": parts after a colon take any text. */
  readonly path: string;
  readonly answer: Handler<Exchange>;
}

/** @param line method and path, as in "GET /v1/accounts" */
export function forAnybody(line: string, answer: Handler<Exchange>): Route {
  const [method = '', path = ''] = line.split(' ');
  return { method, path, answer };
}

/** Only for people who are signed in. */
export function forPerson(line: string, answer: Handler<PersonExchange>): Route {
  return forAnybody(line, exchange => {
    checkOnceRead(exchange.request, () => withSession(exchange));
    return answer(withSession(exchange));
  });
}

/** Only for people who have the mailbox in their mail which the path names as ":mailbox". */
export function forMailbox(line: string, answer: Handler<MailboxExchange>): Route {
  return forPerson(line, exchange => {
    checkOnceRead(exchange.request, () => withMailbox(exchange));
    return answer(withMailbox(exchange));
  });
}

/** The named parts of a path that fits the route. */
export function partsOf({ path }: Route, pathname: string): Record<string, string> | undefined {
  const wanted = path.split('/');
  const given = pathname.split('/');
  if (wanted.length !== given.length) return undefined;
  const parts: Record<string, string> = {};
  for (const [index, name] of wanted.entries()) {
    const text = given[index]!;
    if (name.startsWith(':')) parts[name.slice(1)] = decoded(text);
    else if (name !== text) return undefined;
  }
  return parts;
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    throw notFound();
  }
}

function withMailbox(exchange: PersonExchange): MailboxExchange {
  const { service, session, parts } = exchange;
  const mailbox = service.mailboxes.ofPerson(session.personId, parts['mailbox'] ?? '');
  if (!mailbox) throw notFound();
  return { ...exchange, mailbox };
}

/**
 * The token stands where a user name would. No other status than 401 ends a client's session, and
 * the answer must not challenge the browser: that would open its own box for passwords.
 */
function withSession(exchange: Exchange): PersonExchange {
  const { authorization = '', 'user-agent': userAgent } = exchange.request.headers;
  const [kind, text = ''] = authorization.split(' ');
  const [token = ''] = Buffer.from(text, 'base64').toString('latin1').split(':');
  const session =
    kind === 'Basic' && token !== ''
      ? exchange.service.sessions.withToken(token, browserName(userAgent))
      : undefined;
  if (!session) throw new Refusal(401, 'Please sign in again.');
  return { ...exchange, session };
}
