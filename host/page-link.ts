import type { Server } from 'node:http';
import type { HostState } from '../app/src/platform/host-page';
import type { FileHandler } from './contract';
import type { PageBoot } from './messages/addresses';

/**
 * The seam between the windows (Chromium, X11) and the messages (http, WebSocket). Windows are
 * known here by number only. `createPageLink` in `messages/page-link-server.ts` makes it.
 */
export interface PageLink {
  /** Takes over a server that listens on a loopback port. */
  answerAt(server: Server): void;
  /**
   * Lets the next page load of a window talk to us: gives the script to inject into it, which
   * carries a fresh secret. The secret of its former page load ends with this.
   */
  admit(windowId: number, role?: PageRole, answers?: PageAnswers): string;
  /** The window has gone, and its secret with it. */
  dismiss(windowId: number): void;

  /** One-way message to a window's page, in order; kept until the page has connected. */
  send(windowId: number, channel: string, args: readonly unknown[]): void;
  pushState(windowId: number, state: HostState): void;
  /** Answers one-way messages and requests. A message's result is dropped, its failure logged. */
  onPage(channel: string, handler: WindowHandler): void;
  /** Answers synchronous calls: without awaiting anything, since the page stands still. */
  onPageSync(channel: string, handler: WindowHandler): void;
  /** Whether the page answers a small question in time. Pages in a synchronous call count as busy. */
  isResponding(windowId: number, withinMs: number): Promise<boolean>;

  /**
   * Files on the pages' origin whose path begins with `prefix`; the handler gets the rest. The
   * longest prefix wins. Any local program can read "public" ones, so these are only for what we
   * ship; the person's own files are for "pages".
   */
  serve(prefix: string, handler: FileHandler, readers: 'public' | 'pages'): void;
  /** Files at `quenby://<host>/<path>`; "*" answers what no other host does, and gets both. */
  serveScheme(host: string, handler: FileHandler): void;
  /** The answer to a request that Chromium's Fetch domain has paused for `quenby:`. */
  answerSchemeRequest(request: SchemeRequest): Promise<SchemeAnswer>;
  close(): Promise<void>;
}

/** An "auxiliary" page, such as a dialog of ours, may use the host's own channels only. */
export type PageRole = 'product' | 'auxiliary';

/** What one page alone may ask for, by channel. */
export type PageAnswers = Readonly<Record<string, (...args: any[]) => unknown>>;

export type WindowHandler = (windowId: number, ...args: any[]) => unknown;

export interface PageLinkOptions {
  /** The built script of `host/page/injected.ts`. */
  readonly pageScript: string;
  /** The header of every answer. */
  readonly contentSecurityPolicy: string;
  /** Asked at every page load, while the page waits: must not await anything. */
  boot(windowId: number): PageBoot;
  log(message: string, error?: unknown): void;
}

export interface SchemeRequest {
  readonly url: string;
  /** Chromium's word for what asks, for example "Image" or "Font". */
  readonly resourceType: string;
}

/** As `Fetch.fulfillRequest` takes it, apart from the request's id. */
export interface SchemeAnswer {
  readonly responseCode: number;
  readonly responseHeaders: { readonly name: string; readonly value: string }[];
  /** In base64. */
  readonly body: string;
}
