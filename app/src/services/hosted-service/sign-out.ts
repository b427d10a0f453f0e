import { prepareToLeave } from '../../environment/browser/page-leaving';
import { hub } from '../../global/hub';
import { deleteReplicas } from '../browser-database';
import { tellService } from './ask-service';
import { forgetIdentity, storedIdentity } from './stored-identity';

/** What belongs to a session and goes with it. Settings stay for the next time. */
const OF_SESSION = ['quenby.cursor.', 'quenby.windowstate.'];

/** Signs this browser out and deletes the mail in it. Whatever fails costs only its own step. */
export async function signOut(): Promise<void> {
  // What is being written reaches the service while there is somebody to send it.
  await prepareToLeave();
  const token = storedIdentity()?.token;
  forgetIdentity();
  const subscription = await pushSubscription();
  const endpoint = subscription?.endpoint;
  if (token) {
    const body = JSON.stringify(endpoint ? { pushEndpoint: endpoint } : {});
    await tellService('/v1/auth/logout', { method: 'POST', body }, token).catch(error =>
      console.warn('[session] token revoke failed:', error),
    );
  }
  if (subscription) {
    const body = JSON.stringify({ endpoint });
    const options = { method: 'POST', body };
    if (token) await tellService('/v1/push/unsubscribe', options, token).catch(() => {});
    await subscription
      .unsubscribe()
      .catch(error => console.warn('[session] push unsubscribe failed:', error));
  }
  await wipeReplicas().catch(error => console.warn('[session] replica wipe failed:', error));
  const keys = Object.keys(localStorage);
  for (const key of keys.filter(each => OF_SESSION.some(prefix => each.startsWith(prefix)))) {
    localStorage.removeItem(key);
  }
  location.reload();
}

/** Ends the person's sessions on all their devices. */
export async function signOutEverywhere(): Promise<void> {
  await prepareToLeave();
  if (storedIdentity()) {
    await tellService('/v1/auth/logout-all', { method: 'POST' }).catch(error =>
      console.warn('[session] logout-all failed:', error),
    );
  }
  await signOut();
}

/** The page can also end before it has opened the one of this person. */
async function wipeReplicas(): Promise<void> {
  const replica = globalThis.AppEnv && hub().DatabaseStore._webDb;
  if (replica) await replica.wipe();
  else await deleteReplicas();
}

async function pushSubscription(): Promise<PushSubscription | null> {
  try {
    const registration = await navigator.serviceWorker?.getRegistration();
    return (await registration?.pushManager?.getSubscription()) ?? null;
  } catch {
    return null;
  }
}
