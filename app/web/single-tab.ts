import { giveUpPage, reloadPage } from '../src/environment/browser/page-leaving';
import { localized } from '../src/intl';
import { hasTabUnsavedForm } from '../src/services/unsaved-form-mark';
import { appendBootButton, bootElement, setStatus, showBootCard } from './boot-card';

const LOCK = 'quenby-replica';
/** Kept for the next page of this tab only. */
const DISPLACED = 'quenby.displaced';

/**
 * Resolves when this tab may use the replica, whose files only one can hold. The lock lasts as long as
 * the tab, unless the person goes on in another.
 *
 * @param giveUp lets go of the files
 */
export async function claimReplica(giveUp: () => Promise<void>): Promise<void> {
  // Browsers without it keep the second tab's mail in memory.
  if (!navigator.locks) return;
  let wasLeft = false;
  addEventListener('pagehide', () => (wasLeft = true));
  // Safari keeps a page that one has left for whoever goes back, but not what the page holds.
  const lost = () => (wasLeft ? reloadPage() : void standAside(giveUp));
  if (await claim({ ifAvailable: true }, lost)) return;
  setStatus(localized('Quenby is open in another tab.'));
  await useHerePressed();
  // Drafts come along. A form is only there.
  if (await hasTabUnsavedForm()) {
    setStatus(
      localized(
        'In the other tab, an event, a contact or a task is not saved yet. Save it there, or it will be lost.',
      ),
    );
    await useHerePressed();
  }
  await claim({ steal: true }, lost);
  setStatus(localized('Starting…'));
}

/** Does it unless another tab is at work with the replica. */
export async function whenReplicaIsFree(act: () => Promise<void>): Promise<void> {
  if (!navigator.locks) return act();
  await navigator.locks
    .request(LOCK, { ifAvailable: true }, lock => (lock ? act() : undefined))
    .catch(error => console.warn('[quenby] another tab has taken over:', error));
}

const useHerePressed = () =>
  new Promise<void>(resolve => appendBootButton(localized('Use here'), resolve));

function claim(options: LockOptions, lost: () => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    let isOurs = false;
    navigator.locks
      .request(LOCK, options, lock => {
        isOurs = lock !== null;
        resolve(isOurs);
        return isOurs ? new Promise(() => {}) : undefined;
      })
      .catch(error => (isOurs ? lost() : reject(error)));
  });
}

const tellDisplaced = () => setStatus(localized('Quenby was opened in another tab.'));

/** Another tab has taken over, maybe for somebody else: nothing of this page stays behind its card. */
async function standAside(giveUp: () => Promise<void>) {
  bootElement('portal-signin').hidden = true;
  tellDisplaced();
  showBootCard();
  giveUpPage();
  await giveUp();
  sessionStorage.setItem(DISPLACED, 'true');
  reloadPage();
}

/** The page that follows begins only when the person asks for it. */
export async function waitIfDisplaced(): Promise<void> {
  if (sessionStorage.getItem(DISPLACED) === null) return;
  sessionStorage.removeItem(DISPLACED);
  tellDisplaced();
  await useHerePressed();
}
