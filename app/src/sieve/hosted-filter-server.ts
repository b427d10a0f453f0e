import { askService, mailPath, tellService } from '../services/hosted-service/ask-service';
import { identityOfPage } from '../services/hosted-service/stored-identity';
import type { FilterServer } from './filter-server';
import { NoFilterServer } from './no-filter-server';

/** The service has refused a request. */
export class HTTPRefusal extends Error {
  constructor(
    request: string,
    readonly status: number,
    text = '',
  ) {
    super(`${request}: HTTP ${status} ${text.slice(0, 200)}`.trimEnd());
  }
}

/** What the service knows of the mail server. */
interface HostedState {
  readonly capabilities?: string;
  readonly activeScript?: string;
  readonly scripts?: readonly { readonly name: string; readonly active: boolean }[];
  readonly quenbyExists?: boolean;
  readonly quenbyScript?: string;
  readonly rulesOf?: string;
}

/**
 * The hosted service talks with the mail servers of its mailboxes.
 *
 * @param token proves who is asking, where that is not the page's own session
 */
export function hostedFilterServer(mailboxId: string, token?: string): FilterServer {
  if (!token && !identityOfPage()) throw new NoFilterServer('Not signed in.');
  const path = mailPath(mailboxId, 'sieve');
  const request = (method: string, content?: object) => {
    const options = { method, ...(content && { body: JSON.stringify(content) }) };
    return token ? tellService(path, options, token) : askService(path, options);
  };
  return {
    async state() {
      const response = await request('GET');
      if (!response.ok) {
        throw new HTTPRefusal('sieve state', response.status, await response.text());
      }
      const answer: HostedState = await response.json();
      const others = (answer.scripts ?? []).filter(({ active }) => !active);
      return {
        capabilities: answer.capabilities ?? '',
        activeScript: answer.activeScript ?? '',
        inactiveScripts: others.map(({ name }) => name),
        runsQuenbyScript: answer.quenbyExists === true,
        quenbyScript: answer.quenbyScript,
        rulesOf: answer.rulesOf,
      };
    },
    async publish(script) {
      const response = await request('PUT', { script });
      if (!response.ok) throw new HTTPRefusal('publish', response.status, await response.text());
    },
    async removeFilters(filterIds) {
      const response = await request('POST', { filterIds });
      if (!response.ok) throw new HTTPRefusal('remove filters', response.status);
    },
  };
}
