import { notAvailableYet } from '../../../platform/missing-operations';
import type { File } from '../../models/file';

/** Whether a window of ours can show the file. So far there is none. */
export function canQuickPreview(_file: File): boolean {
  return false;
}

export function openQuickPreview(_path: string): void {
  notAvailableYet('openQuickPreview');
}
