import type { Thread } from '../flux/models/thread';
import { isBrowser } from '../platform/current-platform';
import { askService, isRefusedForGood } from './hosted-service/ask-service';

/** Seconds after the first try that got no answer, the second, and so on. */
const WAITS = [1, 2, 5, 10, 30];

/** Something that is to happen once, or a package's moment on a conversation. */
type Claim =
  | { readonly deed: string }
  | { readonly threadId: string; readonly pluginId: string; readonly expiration: number };

/**
 * All of a person's browsers are told when something is to be done, and some of them sleep. Finds out which of
 * these deeds are for this page: those for which it is the first to ask. On the desktop the engine has asked.
 *
 * @param deeds names that mean the same to every page
 */
export async function claimDeeds(
  accountId: string,
  deeds: readonly string[],
): Promise<readonly string[]> {
  return claimed(
    accountId,
    deeds,
    deeds.map(deed => ({ deed })),
  );
}

/** The same for conversations of an account on which the package's moment has come. */
export async function claimMoments(
  accountId: string,
  threads: readonly Thread[],
  pluginId: string,
): Promise<readonly Thread[]> {
  const claims = threads.map(thread => {
    const expiration = Number(thread.metadataObjectForPluginId(pluginId)?.value?.expiration);
    return { threadId: thread.id, pluginId, expiration };
  });
  return claimed(accountId, threads, claims);
}

async function claimed<Item>(
  accountId: string,
  items: readonly Item[],
  claims: readonly Claim[],
): Promise<readonly Item[]> {
  if (!isBrowser() || items.length === 0) return items;
  // Whoever repeats a question, because the answer was lost, is no other page.
  const body = JSON.stringify({ claimant: crypto.randomUUID(), claims });
  for (let tries = 0; ; tries++) {
    const path = `/claims/${encodeURIComponent(accountId)}`;
    const response = await askService(path, { method: 'POST', body }).catch(() => null);
    if (response?.ok) {
      const { granted } = (await response.json()) as { readonly granted: readonly boolean[] };
      return items.filter((_, index) => granted[index]);
    }
    // The mailbox is no longer the person's, or they have been signed out.
    if (response && (isRefusedForGood(response.status) || response.status === 401)) return [];
    const wait = WAITS[Math.min(tries, WAITS.length - 1)]!;
    await new Promise(resolve => setTimeout(resolve, wait * 1000));
  }
}
