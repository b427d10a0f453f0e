import { localized } from '../../../intl';
import { dialogBridge } from '../../../platform/dialog-bridge';
import type { File } from '../../models/file';

const REFUSED = ['EPERM', 'EROFS', 'EPIPE', 'EBUSY', 'EMFILE', 'EACCES', 'UNKNOWN'];

/** Does it, and tells the person when it fails. A list of files counts as one thing. */
export async function tellingOfFailure<Result>(
  file: File | null,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await work();
  } catch (error) {
    await dialogBridge.showMessageBox({
      type: 'warning',
      message: localized('Download Failed'),
      detail: fileSystemProblem(error as Error & { code?: string }) ?? downloadProblem(error, file),
      buttons: [localized('OK')],
      cancelId: 0,
    });
    return undefined;
  }
}

function downloadProblem(error: unknown, file: File | null): string {
  return localized(
    'Unable to download %@. Check your network connection and try again. %@',
    file?.displayName() ?? localized('one or more files'),
    // So browsers say in their own words that there is no connection.
    error instanceof TypeError ? '' : String(error ?? ''),
  ).trim();
}

function fileSystemProblem({ code = '', message }: Error & { code?: string }): string | null {
  if (REFUSED.includes(code)) {
    const text = localized(
      'Quenby could not save an attachment. Check that permissions are set correctly and try restarting Quenby if the issue persists.',
    );
    return `${text}\n\n${message}`;
  }
  if (code === 'ENOSPC') {
    const text = localized(
      'Quenby could not save an attachment because you have run out of disk space.',
    );
    return `${text}\n\n${message}`;
  }
  return null;
}
