import type { GuestNews } from '../app/src/platform/host-requests';
import type { ChromiumPage } from './chromium-page';
import type { DesktopWindow } from './desktop-window';
import type { PageLink } from './page-link';
import { giveCookies, KEEP_COOKIES, pageThatLeadsOn, refusedCookies } from './guest-cookies';
import { PAGE_ORIGIN } from './page-origin';

const PREFIX = '/guest/';
const HTTP_PAGES = { resourceType: 'Document', requestStage: 'Response' };
const BINDING = 'quenbyOpensWindow';

/** Stands between our page and the guest: here a stranger's page may be, and nothing else. */
const HOLDER = {
  contentType: 'text/html; charset=utf-8',
  contentSecurityPolicy: "default-src 'none'; style-src 'unsafe-inline'; frame-src http: https:",
  body: `<!doctype html><style>
    html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0; }
  </style>`,
};

/** A guest gets no windows. It only tells which it wants, whatever it runs by itself. */
const ASK_FOR_WINDOWS = `(() => {
  const ask = address => ${BINDING}(new URL(address, document.baseURI).href);
  window.open = address => (address && ask(address), null);
  addEventListener('click', event => {
    const link = event.composedPath().find(one => one instanceof HTMLAnchorElement && one.href);
    if (!link || ['', '_self', '_parent', '_top'].includes(link.target)) return;
    event.preventDefault();
    ask(link.href);
  }, true);
})()`;

/** Whatever the person has sent, the next page is only asked for. */
const LEADS_ON = new Set([301, 302, 303]);

type Tell = (window: DesktopWindow, name: string, news: GuestNews) => void;

/**
 * Strangers' pages inside ours. Each lies in a frame of the page `/guest/<name>`, in a process of its own,
 * and keeps what it stores only as long as our page is there.
 */
export class GuestPages {
  private readonly followed = new WeakSet<ChromiumPage>();

  constructor(
    link: Pick<PageLink, 'serve'>,
    private readonly tell: Tell,
  ) {
    link.serve(PREFIX, () => HOLDER, 'pages');
  }

  /** Resolves when a guest may come. */
  async follow(window: DesktopWindow): Promise<void> {
    const page = window.chromiumPage;
    if (!page || this.followed.has(page)) return;
    this.followed.add(page);
    const guests = new GuestsOfPage((name, news) => this.tell(window, name, news));
    page.on('event', (method, params) => guests.receive(page, method, params));
    page.on('inner-page', inner => guests.welcome(inner));
    const patterns = [{ urlPattern: 'quenby://*' }, { urlPattern: 'http*', ...HTTP_PAGES }];
    await Promise.all([
      page.send('Fetch.enable', { patterns }),
      page.send('Network.enable'),
      page.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
    ]);
  }
}

class GuestsOfPage {
  /** By the id of the frame in which each is held. */
  private readonly holders = new Map<string, string>();
  /** By the id of its own frame. */
  private readonly names = new Map<string, string>();
  private readonly statuses = new Map<string, number>();
  /** Cookies that Chromium has refused since the last page, by their request. */
  private readonly refused = new Map<string, string[]>();
  /** Cookies for a guest's first page, by its frame. */
  private readonly first = new Map<string, string[]>();
  /** Frames with a page that only leads on. */
  private readonly passing = new Set<string>();

  constructor(private readonly tell: (name: string, news: GuestNews) => void) {}

  /** It is about to run its first script. */
  welcome(guest: ChromiumPage) {
    const name = this.names.get(guest.targetId);
    if (name === undefined) return;
    guest.on('event', (method, params) => {
      void this.receive(guest, method, params);
      this.receiveFromGuest(name, guest, method, params);
    });
    guest.tell('Fetch.enable', { patterns: [{ urlPattern: 'http*', ...HTTP_PAGES }] });
    guest.tell('Network.enable');
    guest.tell('Runtime.enable');
    guest.tell('Runtime.addBinding', { name: BINDING });
    guest.inject(`${KEEP_COOKIES};${ASK_FOR_WINDOWS}`).catch(() => {});
  }

  async receive(page: ChromiumPage, method: string, params: any): Promise<void> {
    if (method === 'Page.frameNavigated') {
      const { id, url } = params.frame;
      const prefix = PAGE_ORIGIN + PREFIX;
      if (url.startsWith(prefix)) this.holders.set(id, url.slice(prefix.length));
    } else if (method === 'Page.frameAttached') {
      const name = this.holders.get(params.parentFrameId);
      if (name !== undefined) this.names.set(params.frameId, name);
    } else if (method === 'Page.frameStoppedLoading') {
      const name = this.names.get(params.frameId);
      if (name !== undefined) this.tell(name, { type: 'finished' });
    } else if (method === 'Network.responseReceivedExtraInfo') {
      const cookies = refusedCookies(params.blockedCookies);
      this.refused.set(params.requestId, cookies);
      if (this.names.has(page.targetId)) giveCookies(page, cookies);
    } else if (method === 'Fetch.requestPaused' && params.request.url.startsWith('http')) {
      await this.letIn(page, params).catch(() => {}); // the frame has gone
    }
  }

  private receiveFromGuest(name: string, guest: ChromiumPage, method: string, params: any) {
    const frameId = guest.targetId;
    if (method === 'Page.frameNavigated' && params.frame.id === frameId) {
      if (this.passing.delete(frameId)) return;
      giveCookies(guest, this.first.get(frameId) ?? []);
      this.first.delete(frameId);
      const { url } = params.frame;
      const status = this.statuses.get(frameId) ?? 200;
      // Chromium's own page about a failure, which has been told already.
      if (url.startsWith('http')) this.tell(name, { type: 'navigated', url, status });
    } else if (method === 'Runtime.bindingCalled' && params.name === BINDING) {
      this.tell(name, { type: 'opens', url: params.payload });
    } else if (method === 'Runtime.consoleAPICalled') {
      const words = params.args.map((arg: any) => arg.value ?? arg.description ?? arg.type);
      this.tell(name, { type: 'says', text: words.join(' ') });
    }
  }

  /** Of guests and all other pages, since Chromium stops them alike. */
  private async letIn(page: ChromiumPage, { requestId, request, frameId, ...answer }: any) {
    const name = this.names.get(frameId);
    const { responseStatusCode: status, responseErrorReason: reason } = answer;
    if (name === undefined) {
      await page.send('Fetch.continueRequest', { requestId });
      return;
    }
    if (request.url.startsWith(PAGE_ORIGIN)) {
      // There it would no longer be a stranger.
      const errorReason = 'AccessDenied';
      this.tell(name, { type: 'failed', url: request.url, reason: errorReason });
      await page.send('Fetch.failRequest', { requestId, errorReason });
      return;
    }
    if (reason !== undefined && reason !== 'Aborted') {
      this.tell(name, { type: 'failed', url: request.url, reason });
    }
    const isFinal = status !== undefined && (status < 300 || status >= 400);
    if (isFinal) this.statuses.set(frameId, status);
    const headers: Header[] = answer.responseHeaders ?? [];
    const cookies = this.refused.get(answer.networkId) ?? [];
    this.refused.clear();
    const next = headers.find(({ name }) => name.toLowerCase() === 'location')?.value;
    if (page.targetId !== frameId) {
      // There is no page of the guest yet that could take them.
      this.first.set(frameId, [...(this.first.get(frameId) ?? []), ...cookies]);
    } else if (cookies.length > 0 && next !== undefined && LEADS_ON.has(status)) {
      this.passing.add(frameId);
      await page.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        responseHeaders: [{ name: 'Content-Type', value: 'text/html; charset=utf-8' }],
        body: Buffer.from(pageThatLeadsOn(cookies, next)).toString('base64'),
      });
      return;
    }
    if (!isFinal || !headers.some(refusesFrames)) {
      await page.send('Fetch.continueRequest', { requestId });
      return;
    }
    const { body, base64Encoded } = await page.send<{ body: string; base64Encoded: boolean }>(
      'Fetch.getResponseBody',
      { requestId },
    );
    await page.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: headers.flatMap(headerForGuest),
      body: base64Encoded ? body : Buffer.from(body).toString('base64'),
    });
  }
}

interface Header {
  readonly name: string;
  readonly value: string;
}

/**
 * Pages refuse frames so that nobody lays something over them with which their visitor signs in. A guest
 * has no visitor whom anybody knows.
 */
function refusesFrames({ name, value }: Header): boolean {
  const isPolicy = name.toLowerCase() === 'content-security-policy';
  return isPolicy ? value.includes('frame-ancestors') : name.toLowerCase() === 'x-frame-options';
}

function headerForGuest(header: Header): Header[] {
  const { name, value } = header;
  // The body comes unpacked.
  if (['content-encoding', 'content-length'].includes(name.toLowerCase())) return [];
  if (!refusesFrames(header)) return [header];
  const others = value.replace(/frame-ancestors[^;,]*;?/g, '').trim();
  return name.toLowerCase() === 'x-frame-options' || others === '' ? [] : [{ name, value: others }];
}
