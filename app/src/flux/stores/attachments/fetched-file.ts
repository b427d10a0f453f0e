import { askHost } from '../../../platform/host-requests';
import { Actions } from '../../actions';
import type { File } from '../../models/file';
import { Message } from '../../models/message';
import { DatabaseStore } from '../database-store';
import { OnlineStatusStore } from '../online-status-store';
import { findInCache } from './attachment-cache';

const LONGEST_WAIT_MS = 20_000;
const INTERVAL_MS = 200;

/**
 * Where the file of a message lies. Most are there before anybody wants them, but not those of mail
 * in the trash, nor of mail that has just come: these are asked for, and waited for.
 */
export async function findFetched(file: File): Promise<string> {
  if (!(await isHere(file)) && (await askFor(file))) {
    const end = Date.now() + LONGEST_WAIT_MS;
    do await new Promise(resolve => setTimeout(resolve, INTERVAL_MS));
    while (!(await isHere(file)) && Date.now() < end);
  }
  return findInCache(file);
}

async function isHere(file: File): Promise<boolean> {
  try {
    return await askHost('files:exists', await findInCache(file));
  } catch {
    return false;
  }
}

/** Gives whether the file may come. */
async function askFor({ messageId }: File): Promise<boolean> {
  const message = messageId && (await DatabaseStore.find<Message>(Message, messageId));
  if (!message || !OnlineStatusStore.isAccountOnline(message.accountId)) return false;
  Actions.fetchBodies([message]);
  return true;
}
