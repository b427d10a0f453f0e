import { hostOfWindow } from '../../../platform/current-platform';
import { SyncbackMetadataTask } from '../../tasks/syncback-metadata-task';
import type { Task } from '../../tasks/task';

/** There is one composer window at most for each draft. */
export function composerWindowKey(headerMessageId: string): string {
  return `composer-${headerMessageId}`;
}

/** Whether somebody may be about to write it in a window of its own, other than this one. */
export function isOpenInOtherWindow(headerMessageId: string): boolean {
  if (AppEnv.isComposerWindow()) return false;
  const openKeys = hostOfWindow()?.state.openWindowKeys ?? [];
  return openKeys.includes(composerWindowKey(headerMessageId));
}

/** @param task lets the person take back what they have sent, if it is about that */
export function draftSentInOtherWindow(task: Task): string | null {
  const id = task instanceof SyncbackMetadataTask ? task.modelHeaderMessageId : null;
  return id && isOpenInOtherWindow(id) ? id : null;
}
