import { hostOfWindow } from '../../../platform/current-platform';

/** There is one composer window at most for each draft. */
export function composerWindowKey(headerMessageId: string): string {
  return `composer-${headerMessageId}`;
}

/** Whether the draft has a window of its own, other than this one, where somebody may be writing it. */
export function isOpenInOtherWindow(headerMessageId: string): boolean {
  if (AppEnv.isComposerWindow()) return false;
  const openKeys = hostOfWindow()?.state.openWindowKeys ?? [];
  return openKeys.includes(composerWindowKey(headerMessageId));
}
