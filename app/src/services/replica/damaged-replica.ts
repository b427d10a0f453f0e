import { prepareToLeave, reloadPage } from '../../environment/browser/page-leaving';
import { openReplicaAnew, type BrowserDatabase } from '../browser-database';
import { ensureBrowserSchema } from '../browser-schema';
import { statementsForKeptDrafts } from './kept-drafts';

const REPLACED_AT = 'quenby.replica-replaced';
/** A disk that damages every file would have the mail come again and again. */
const NOT_AGAIN_FOR_MS = 10 * 60_000;

/** Puts a new one in the place of a replica whose file turns out to be damaged, and loads the page again. */
export async function replaceWhenDamaged(replica: BrowserDatabase): Promise<void> {
  const { message } = await replica.damage;
  if (Date.now() - Number(sessionStorage.getItem(REPLACED_AT)) < NOT_AGAIN_FOR_MS) return;
  console.warn('[quenby] the copy of the mail is damaged, fetching it anew:', message);
  sessionStorage.setItem(REPLACED_AT, String(Date.now()));
  await prepareToLeave();
  const drafts = await statementsForKeptDrafts(replica);
  await replica.wipe();
  const fresh = await openReplicaAnew();
  await ensureBrowserSchema(fresh);
  await fresh.batch(drafts);
  fresh.close();
  reloadPage();
}
