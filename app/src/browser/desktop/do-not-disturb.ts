import type { HostNotifications } from '../../../../host/contract';
import { isMac, isWindows } from '../../platform/current-platform';
import { isQuietWantedOnLinux } from './dnd-utils-linux';
import { isQuietWantedOnMac } from './dnd-utils-macos';
import { isQuietWantedOnWindows } from './dnd-utils-windows';

const CACHE_TTL_MS = 5000;

/**
 * Whether the person wants quiet. Every notification and every sound asks, and the answer may take a
 * program's start, so it holds for a moment.
 */
export class DoNotDisturb {
  private last: { readonly answer: boolean; readonly at: number } | null = null;

  constructor(private readonly ask: () => boolean | Promise<boolean>) {}

  async getDoNotDisturb(): Promise<boolean> {
    if (this.last && performance.now() - this.last.at < CACHE_TTL_MS) return this.last.answer;
    const answer = await this.ask();
    this.last = { answer, at: performance.now() };
    return answer;
  }
}

export function doNotDisturbOf(notifications: HostNotifications): DoNotDisturb {
  if (isMac()) return new DoNotDisturb(() => isQuietWantedOnMac());
  if (isWindows()) return new DoNotDisturb(() => isQuietWantedOnWindows());
  return new DoNotDisturb(() => isQuietWantedOnLinux(notifications));
}
