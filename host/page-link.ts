import type { HostState } from '../app/src/platform/host-page';

/**
 * The seam between the windows (Chromium, X11) and the messages (http, WebSocket). Windows are
 * known here by number only.
 */
export interface PageLink {
  /** Starts listening on a free loopback port and resolves with it. */
  listen(): Promise<number>;
  /**
   * Lets the next page load of a window talk to us: gives the script to inject into it, which
   * carries a fresh secret. The secret of its former page load ends with this.
   */
  admit(windowId: number): string;
  /** The window has gone, and its secret with it. */
  dismiss(windowId: number): void;
  /** One-way message to a window's page, in order; kept until the page has connected. */
  send(windowId: number, channel: string, args: readonly unknown[]): void;
  pushState(windowId: number, state: HostState): void;
  /** Whether the page answers a small question in time. Pages in a synchronous call count as busy. */
  isResponding(windowId: number, withinMs: number): Promise<boolean>;
  close(): Promise<void>;
}
