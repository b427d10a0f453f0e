import type { HostBoot, HostState } from '../../app/src/platform/host-page';

/** Where a page's script reaches the main process, and how it shows whose script it is. */
export const LINK_ADDRESSES = {
  /** POST: the facts of a page load. */
  boot: '/host/boot',
  /** POST: a synchronous call, with the messages before it. */
  call: '/host/call',
  /** WebSocket: everything else. */
  talk: '/host/talk',
} as const;

export const PASS_HEADER = 'x-quenby-page';

/** Named first when the WebSocket opens; the pass follows as a second name. */
export const LINK_PROTOCOL = 'quenby';

/** The answer to a page that starts. */
export interface PageBoot {
  readonly boot: HostBoot;
  readonly state: HostState;
}
