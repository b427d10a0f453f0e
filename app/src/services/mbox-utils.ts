import { askApplication } from '../platform/application-requests';

/** Messages of a folder in one file that other mail programs read. */
export { mboxFromLine, senderFromEml, transformEmlToMbox } from './mbox-text';

/** How far an export has come; null when it has not begun. */
export function readMboxExportManifest(stagingDir: string) {
  return askApplication('mbox-export:manifest', stagingDir);
}

/**
 * Moves messages that the sync engine has put into a folder to the end of an mbox file. Survives
 * crashes: the next call goes on where this one ended.
 *
 * @param stagingDir ends in ".partial"
 * @param mboxPath the same path with ".incomplete" at its end
 * @param exportedCount how many the engine has finished in all; null when it has finished them all
 * @returns how many are left
 */
export function appendStagedMessages(
  stagingDir: string,
  mboxPath: string,
  exportedCount: number | null = null,
): Promise<number> {
  return askApplication('mbox-export:append', stagingDir, mboxPath, exportedCount);
}
