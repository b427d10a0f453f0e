import type { HostMessages, HostNews, HostRequests } from '../app/src/platform/host-requests';
import type { HostWindow } from './contract';
import type { PageLink } from './page-link';

type Handler<Channel extends keyof HostRequests> = (
  window: HostWindow,
  ...args: Parameters<HostRequests[Channel]>
) => ReturnType<HostRequests[Channel]> | Promise<ReturnType<HostRequests[Channel]>>;

/** How the services meet the pages: who asks, and what ends together with a page. */
export class PageServices {
  private readonly endings = new Map<HostWindow, Set<() => void>>();

  constructor(
    private readonly link: PageLink,
    private readonly windowOf: (id: number) => HostWindow | undefined,
  ) {}

  answer<Channel extends keyof HostRequests>(channel: Channel, handler: Handler<Channel>) {
    this.link.onPage(channel, (id, ...args) => {
      const window = this.windowOf(id);
      if (!window) throw new Error('This window has closed');
      return handler(window, ...(args as Parameters<HostRequests[Channel]>));
    });
  }

  hear<Channel extends keyof HostMessages>(
    channel: Channel,
    handler: (window: HostWindow, ...args: HostMessages[Channel]) => void,
  ) {
    this.link.onPage(channel, (id, ...args) => {
      const window = this.windowOf(id);
      if (window) handler(window, ...(args as HostMessages[Channel]));
    });
  }

  tell<Channel extends keyof HostNews>(
    window: HostWindow,
    channel: Channel,
    ...news: HostNews[Channel]
  ) {
    window.send(channel, ...news);
  }

  /**
   * Calls back once, when the page closes, loads again or breaks down: nobody is left then for what
   * it has started. Returns the function that takes this back.
   */
  whenPageEnds(window: HostWindow, end: () => void): () => void {
    let endings = this.endings.get(window);
    if (!endings) {
      this.endings.set(window, (endings = new Set()));
      window.once('closed', () => {
        this.pageEnds(window);
        this.endings.delete(window);
      });
      window.on('page-gone', () => this.pageEnds(window));
    }
    endings.add(end);
    return () => endings.delete(end);
  }

  /** Also called for every page load, since the former page has ended then. */
  pageEnds(window: HostWindow) {
    const endings = this.endings.get(window);
    if (!endings) return;
    const all = [...endings];
    endings.clear();
    for (const end of all) end();
  }
}
