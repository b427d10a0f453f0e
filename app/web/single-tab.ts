import { giveUpPage, reloadPage } from '../src/environment/browser/page-leaving';
import { appendBootButton, bootElement, setStatus, showBootCard } from './boot-card';

const LOCK = 'quenby-replica';

/**
 * Resolves when this tab may use the replica, whose files only one can hold. The lock lasts as long as
 * the tab, unless the person goes on in another.
 *
 * @param giveUp lets go of the files
 */
export async function claimReplica(giveUp: () => Promise<void>): Promise<void> {
  // Browsers without it keep the second tab's mail in memory.
  if (!navigator.locks) return;
  const lost = () => void standAside(giveUp);
  if (await claim({ ifAvailable: true }, lost)) return;
  setStatus('Quenby is open in another tab.');
  await new Promise<void>(resolve => {
    appendBootButton('Use here', async () => {
      await claim({ steal: true }, lost);
      setStatus('Starting…');
      resolve();
    });
  });
}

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

/** Another tab has taken over. */
async function standAside(giveUp: () => Promise<void>) {
  bootElement('portal-signin').hidden = true;
  setStatus('Quenby was opened in another tab.');
  showBootCard();
  giveUpPage();
  appendBootButton('Use here', reloadPage);
  await giveUp();
}
