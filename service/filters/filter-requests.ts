import {
  adoptStrip,
  fetchScripts,
  publishQuenbyScript,
} from '../../app/src/browser/managesieve/operations';
import type { SieveLogin } from '../../app/src/platform/managesieve';
import { keepsNoFilters } from '../../app/src/sieve/no-filter-server';
import { runningQuenbyScript } from '../../app/src/sieve/quenby-script';
import { REFUSED_BEHIND_SERVICE } from '../../engine/error-keys';
import { readJson, textOf } from '../http/body';
import type { Answer, MailboxExchange } from '../http/exchange';
import { notFound, Refusal } from '../http/refusal';
import { filterLogin } from './filter-login';
import { inTurn } from './filter-turns';
import { otherOwnerOfRules, publishAsOwner } from './owner-of-rules';

/** GET /mail/:mailbox/sieve: the filters that run on the mail server. */
export async function tellFilters(exchange: MailboxExchange): Promise<Answer> {
  const found = await askServer(exchange, fetchScripts);
  if (!found) return;
  const { scripts, capabilities } = found;
  const quenbyScript = runningQuenbyScript(scripts);
  const { personId } = exchange.session;
  const rulesOf = otherOwnerOfRules({ ...exchange, personId }, found);
  return {
    capabilities: capabilities['SIEVE'] ?? '',
    quenbyExists: quenbyScript !== null,
    // By this a client sees that another one has replaced its rules.
    ...(quenbyScript !== null && { quenbyScript }),
    // Two people would otherwise end each other's rules without a word.
    ...(rulesOf !== undefined && { rulesOf }),
    activeScript: scripts.find(({ active }) => active)?.body ?? '',
    scripts: scripts.map(({ name, active }) => ({ name, active })),
  };
}

/** PUT /mail/:mailbox/sieve: the person's own rules. */
export async function publishFilters(exchange: MailboxExchange): Promise<Answer> {
  const { script } = await readJson(exchange.request);
  if (typeof script !== 'string') throw new Refusal(400, 'There is no script in this request.');
  const { personId } = exchange.session;
  const result = await askServer(exchange, async login => {
    const publish = () => publishQuenbyScript(login, script);
    await publishAsOwner({ ...exchange, personId }, { login, script }, publish);
    return {};
  });
  return result;
}

/** POST /mail/:mailbox/sieve: these have become rules of the person, and must not run twice. */
export async function removeFilters(exchange: MailboxExchange): Promise<Answer> {
  const { filterIds } = await readJson(exchange.request);
  if (!Array.isArray(filterIds)) throw new Refusal(400, 'There are no filters in this request.');
  const result = await askServer(exchange, login => adoptStrip(login, filterIds.map(textOf)));
  return result === undefined ? undefined : {};
}

/** What the mail server says to it; undefined when the refusal has been answered. */
async function askServer<Result>(
  { service, session, mailbox, response }: MailboxExchange,
  operation: (login: SieveLogin) => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await inTurn(mailbox.id, async () => {
      // Whoever has lost the mailbox meanwhile would bring back their forwards.
      const current = service.mailboxes.ofPerson(session.personId, mailbox.id);
      if (!current) throw notFound();
      // Each page asks, and the server would lock the mailbox after some refusals.
      if (current.loginRest) throw new Error(REFUSED_BEHIND_SERVICE);
      return operation(filterLogin(service, mailbox.id));
    });
  } catch (error) {
    if (error instanceof Refusal) throw error;
    const { message } = error as Error;
    // Clients show the beginning of this answer as it is.
    response.writeHead(keepsNoFilters(message) ? 501 : 502, { 'Content-Type': 'text/plain' });
    response.end(message);
    return undefined;
  }
}
