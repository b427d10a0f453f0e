import { askApplication } from '../platform/application-requests';

/** Messages of a folder in one file that other mail programs read. */
export { mboxFromLine, senderFromEml, transformEmlToMbox } from './mbox-text';

/**
 * Begins an export to a file that the person has chosen. Gives the folder into which the sync engine is
 * to put the messages.
 */
export function startMboxExport(mboxPath: string): Promise<string> {
  return askApplication('mbox-export:start', mboxPath);
}

/** Until it is finished or discarded, also after a restart. */
export function isMboxExportUnderWay(stagingDir: string): Promise<boolean> {
  return askApplication('mbox-export:is-under-way', stagingDir);
}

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

/**
 * Takes the last messages into the file and puts it in the place that the person has chosen. When
 * messages are missing, what is there already stays, and the new file beside it.
 */
export function finishMboxExport(stagingDir: string, isWhole: boolean): Promise<void> {
  return askApplication('mbox-export:finish', stagingDir, isWhole);
}

/** Removes everything but what was at the chosen place before. */
export function discardMboxExport(stagingDir: string): Promise<void> {
  return askApplication('mbox-export:discard', stagingDir);
}
