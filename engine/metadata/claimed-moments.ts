import { setTimeout as pause } from 'node:timers/promises';
import type { Engine } from '../engine';
import { nameOfComputer } from '../sending/claims';
import type { HostedService } from '../tracking/hosted-service';
import type { Expiration } from './stored-metadata';

const LONGEST_WAIT_FOR_ANSWER = 15_000;
const BETWEEN_TRIES = 2000;

/**
 * Asks the hosted service which moments are for this computer to act on: the first device to ask gets one, and
 * only while it still stands. Without an answer mail comes back twice rather than never.
 */
export async function claimMoments(
  { account, log, state }: Pick<Engine, 'account' | 'log' | 'state'>,
  service: HostedService,
  moments: readonly Expiration[],
): Promise<readonly Expiration[]> {
  const limit = AbortSignal.timeout(LONGEST_WAIT_FOR_ANSWER);
  const body = {
    emailAddress: account.emailAddress,
    claimant: nameOfComputer(state),
    claims: moments.map(({ owner, pluginId, expiration, decidedAt }) => {
      return { owner, pluginId, expiration, decidedAt };
    }),
  };
  for (;;) {
    try {
      const response = await service.ask(`/claims/${account.id}`, limit, body);
      const { granted } = (await response.json()) as { readonly granted: readonly boolean[] };
      return moments.filter((_, index) => granted[index]);
    } catch (error) {
      await pause(BETWEEN_TRIES, undefined, { signal: limit }).catch(() => undefined);
      if (!limit.aborted) continue;
      log.write('Nobody says whether another device brings mail back', error);
      return moments;
    }
  }
}
