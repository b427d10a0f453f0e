import {
  adoptStrip,
  fetchScripts,
  publishQuenbyScript,
} from '../../app/src/browser/managesieve/operations';
import type { SieveLogin } from '../../app/src/platform/managesieve';
import { keepsNoFilters } from '../../app/src/sieve/no-filter-server';
import { runningQuenbyScript } from '../../app/src/sieve/quenby-script';
import { readJson, textOf } from '../http/body';
import type { Answer, MailboxExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';
import { filterLogin } from './filter-login';

/** The last operation on each mailbox: two at once would each take back what the other has done. */
const underWay = new Map<string, Promise<unknown>>();

/** GET /mail/:mailbox/sieve: the filters that run on the mail server. */
export async function tellFilters(exchange: MailboxExchange): Promise<Answer> {
  const found = await inTurn(exchange, fetchScripts);
  if (!found) return;
  const { scripts, capabilities } = found;
  const quenbyScript = runningQuenbyScript(scripts);
  return {
    capabilities: capabilities['SIEVE'] ?? '',
    quenbyExists: quenbyScript !== null,
    // By this a client sees that another one has replaced its rules.
    ...(quenbyScript !== null && { quenbyScript }),
    activeScript: scripts.find(({ active }) => active)?.body ?? '',
    scripts: scripts.map(({ name, active }) => ({ name, active })),
  };
}

/** PUT /mail/:mailbox/sieve: the person's own rules. */
export async function publishFilters(exchange: MailboxExchange): Promise<Answer> {
  const { script } = await readJson(exchange.request);
  if (typeof script !== 'string') throw new Refusal(400, 'There is no script in this request.');
  const result = await inTurn(exchange, login => publishQuenbyScript(login, script));
  return result && {};
}

/** POST /mail/:mailbox/sieve: these have become rules of the person, and must not run twice. */
export async function removeFilters(exchange: MailboxExchange): Promise<Answer> {
  const { filterIds } = await readJson(exchange.request);
  if (!Array.isArray(filterIds)) throw new Refusal(400, 'There are no filters in this request.');
  const result = await inTurn(exchange, login => adoptStrip(login, filterIds.map(textOf)));
  return result === undefined ? undefined : {};
}

/** What the mail server says to it; undefined when the refusal has been answered. */
async function inTurn<Result>(
  { service, mailbox, response }: MailboxExchange,
  operation: (login: SieveLogin) => Promise<Result>,
): Promise<Result | undefined> {
  const login = filterLogin(service, mailbox.id);
  const before = underWay.get(mailbox.id);
  const result = Promise.resolve(before)
    .catch(() => undefined)
    .then(() => operation(login));
  underWay.set(mailbox.id, result);
  try {
    return await result;
  } catch (error) {
    const { message } = error as Error;
    // Clients show the beginning of this answer as it is.
    response.writeHead(keepsNoFilters(message) ? 501 : 502, { 'Content-Type': 'text/plain' });
    response.end(message);
    return undefined;
  } finally {
    if (underWay.get(mailbox.id) === result) underWay.delete(mailbox.id);
  }
}
