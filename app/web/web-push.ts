/** Has new mail announced while no page of the client is open. */
import { askService } from '../src/services/hosted-service/ask-service';

/** Set once the person has been asked, whatever they said: nobody is asked twice without wanting it. */
const PROMPTED = 'quenby-web-push-prompted';
/** First the person should see what they would be told of. */
const BEFORE_PROMPT_MS = 8000;
const WORKER = '/sw.js';

let question: ReturnType<typeof setTimeout> | undefined;

const isSupported = () => 'serviceWorker' in navigator && 'PushManager' in window;

/** At the start of the client. Never fails. */
export async function initWebPush(isEnabled = true): Promise<void> {
  if (!isSupported()) return;
  try {
    await navigator.serviceWorker.register(WORKER);
  } catch (error) {
    return console.warn('service worker registration failed', error);
  }
  if (!isEnabled) return disableWebPush();
  if (Notification.permission === 'granted') {
    // The service may have forgotten this browser.
    await subscribe().catch(error => console.warn('web push resync failed', error));
  } else if (Notification.permission === 'default' && !localStorage.getItem(PROMPTED)) {
    // Browsers only let pages ask at something that the person does.
    question = setTimeout(() => addEventListener('click', askAtClick, true), BEFORE_PROMPT_MS);
  }
}

function askAtClick() {
  removeEventListener('click', askAtClick, true);
  void enableWebPush();
}

/** Asks the person when that is needed. Resolves with whether this browser will hear of new mail. */
export async function enableWebPush(): Promise<boolean> {
  if (!isSupported()) return false;
  const permission = await Notification.requestPermission();
  localStorage.setItem(PROMPTED, '1');
  if (permission !== 'granted') return false;
  try {
    return await subscribe();
  } catch (error) {
    console.warn('web push subscribe failed', error);
    return false;
  }
}

/** Never fails. */
export async function disableWebPush(): Promise<void> {
  clearTimeout(question);
  removeEventListener('click', askAtClick, true);
  try {
    const { pushManager } = await navigator.serviceWorker.ready;
    const subscription = await pushManager.getSubscription();
    if (!subscription) return;
    const body = JSON.stringify({ endpoint: subscription.endpoint });
    await askService('/v1/push/unsubscribe', { method: 'POST', body }).catch(error =>
      // Whoever wants to hear of no more mail must not depend on it.
      console.warn('web push unregistration failed', error),
    );
    await subscription.unsubscribe();
  } catch (error) {
    console.warn('web push disable failed', error);
  }
}

async function subscribe(): Promise<boolean> {
  const { pushManager } = await navigator.serviceWorker.ready;
  const answer = await askService('/v1/push/key');
  if (!answer.ok) return false;
  const { key } = await answer.json();
  const makeAnother = () =>
    pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: bytesOf(key) });

  const subscription = (await pushManager.getSubscription()) ?? (await makeAnother());
  const { ok, status } = await register(subscription);
  if (status !== 409) return ok;
  // Somebody else was signed in here before: their mail must not be announced to this person.
  await subscription.unsubscribe();
  return (await register(await makeAnother())).ok;
}

function register(subscription: PushSubscription): Promise<Response> {
  const { endpoint, keys } = subscription.toJSON();
  const body = JSON.stringify({ endpoint, keys });
  return askService('/v1/push/subscribe', { method: 'POST', body });
}

function bytesOf(base64url: string): Uint8Array<ArrayBuffer> {
  const base64 = base64url.replaceAll('-', '+').replaceAll('_', '/');
  return Uint8Array.from(atob(base64), character => character.charCodeAt(0));
}
