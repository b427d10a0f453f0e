import type { ThreadJSON } from '../../engine/model-json';
import { readJson, textOf } from '../http/body';
import type { Answer, PersonExchange } from '../http/exchange';
import { Refusal } from '../http/refusal';
import type { Service } from '../service';
import { sharedScopeOf, type Scope } from './scope';

/** Whoever has claimed a moment has ended it by then, or has broken down. */
const LONGEST_WAIT_FOR_DEED = 10 * 60_000;

/** What a device is about to do. */
interface Claim {
  /** Something that is to happen once, by a name that means the same to all who ask. */
  readonly deed?: string;
  /** Or a package's moment on a conversation, which browsers know by its id, and others by a Message-ID. */
  readonly threadId?: string;
  readonly owner?: string;
  readonly pluginId?: string;
  readonly expiration?: number;
  readonly decidedAt?: number;
}

/**
 * POST /claims/:account: several devices have been told to bring mail back or to sort what is new. The first to
 * ask does it, as long as it is still to be done.
 */
export async function claimDeeds(exchange: PersonExchange): Promise<Answer> {
  const { emailAddress, claimant, claims } = await readJson(exchange.request);
  if (!Array.isArray(claims) || textOf(claimant) === '') {
    throw new Refusal(400, 'This request claims nothing.');
  }
  const scope = sharedScopeOf(exchange, textOf(emailAddress));
  const { service } = exchange;
  const granted = service.claims.takeAll(() =>
    (claims as readonly (Claim | null)[]).map(claim => {
      if (claim === null) return false;
      const deed = textOf(claim.deed) || deedOfMoment(service, scope, claim);
      const limit = textOf(claim.deed) ? undefined : LONGEST_WAIT_FOR_DEED;
      return deed !== undefined && service.claims.take(scope, deed, textOf(claimant), limit);
    }),
  );
  return { granted };
}

/** undefined when somebody has decided otherwise since. */
function deedOfMoment(service: Service, scope: Scope, claim: Claim): string | undefined {
  const { threadId = '', expiration, pluginId = '' } = claim;
  const known = threadId ? momentOfThread(service, scope, claim) : claim;
  if (!known) return undefined;
  const { owner = threadId, decidedAt = Infinity } = known;
  const stands = service.sharedValues.stands(scope, { owner, pluginId, decidedAt });
  return stands ? `${pluginId} ${expiration} ${owner}` : undefined;
}

/** As our own engine has it; undefined when that moment is over. */
function momentOfThread(
  { engines }: Service,
  { owner, accountId }: Scope,
  { threadId = '', pluginId, expiration }: Claim,
): Pick<Claim, 'owner' | 'decidedAt'> | undefined {
  if (owner !== '') return undefined;
  const thread = engines.of(accountId).database.object<ThreadJSON>('Thread', threadId);
  const item = thread?.metadata.find(each => each.pluginId === pluginId);
  return Number(item?.value?.['expiration']) === expiration ? item : undefined;
}
