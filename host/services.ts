import { Resolver } from 'node:dns/promises';
import { join } from 'node:path';
import { DatabaseReaders } from './database/database-readers';
import { Engines } from './child-processes/engines';
import { answerEngineRequests } from './child-processes/engine-requests';
import { Clipboard } from './clipboard';
import type { ChromiumPage } from './chromium-page';
import type { DesktopHost, HostWindow } from './contract';
import { Appearance } from './desktop/appearance';
import { DesktopBus } from './desktop/desktop-bus';
import { showLastWords } from './desktop/last-words';
import { Notifications } from './desktop/notifications';
import { onSessionEnd } from './desktop/session-end';
import { TrayIcon } from './desktop/tray-icon';
import type { DesktopWindow } from './desktop-window';
import { DialogWindows } from './dialogs/dialog-windows';
import { Dialogs } from './dialogs/dialogs';
import { FileChoosers } from './dialogs/file-choosers';
import { OpenPlaces } from './files/open-places';
import { answerFileHandovers } from './files/page-elements';
import { answerFileRequests } from './files/page-files';
import type { TemporaryFolder } from './files/temporary-folder';
import { FileViewer } from './file-viewer';
import { GuestPages } from './guest-pages';
import { answerHttpRequests } from './http-client';
import type { PageLink } from './page-link';
import { PageServices } from './page-services';
import { PrintWindows } from './print-windows';
import { SecretStore } from './secrets/secret-store';
import { Shell } from './shell';
import { SPELLING_LANGUAGES, Spelling } from './spelling';
import { presentLanguages } from './spelling-dictionaries';
import type { AuxiliaryWindowOptions } from './windows';

/** Somebody is waiting, who would wait twenty seconds for a name server that does not answer. */
const DNS_PATIENCE = { timeout: 2000, tries: 2 };

/** What the helpers of the main process may use of the host around them. */
export interface ServiceSurroundings {
  readonly configDirPath: string;
  /** Chromium's own folder. */
  readonly profilePath: string;
  readonly resourcePath: string;
  readonly temporaryFolder: TemporaryFolder;
  readonly link: PageLink;
  /** A window of our own beside those of the client, such as a message box. */
  createAuxiliaryWindow(options: AuxiliaryWindowOptions): HostWindow;
  windowOf(id: number): DesktopWindow | undefined;
  /** Opens one of Chromium's own pages where nobody sees it. */
  openHidden(address: string): Promise<ChromiumPage>;
  selectText(text: string): void;
  /** Resolves when another program's question would not end up behind a window of ours. */
  untilAskable(): Promise<void>;
  /** The person logs out. */
  sessionEnds(): void;
  log(message: string, error?: unknown): void;
  /** The file in which the desktop finds our name and icon. */
  readonly desktopName?: string;
  /** Gives a text of the host's own windows in the person's language. */
  translate?(text: string): string;
}

/** What the person reads outside of our windows. */
const DESKTOP_TEXTS = { click: 'Open', noWindow: 'This window could not be displayed.' };

export interface HostServices extends Pick<
  DesktopHost,
  | 'dialogs'
  | 'shell'
  | 'secrets'
  | 'clipboard'
  | 'notifications'
  | 'appearance'
  | 'createTrayIcon'
  | 'files'
  | 'database'
  | 'engines'
> {
  /** Looks for the services of the desktop. */
  start(): void;
  /** For the end of the program, which would otherwise vanish, or never appear, without a word. */
  tellWhyNoWindowOpens(error: unknown): Promise<void>;
  /** A page load begins: what the window's former page has started ends. */
  pageStarts(window: HostWindow): void;
  /** Called when no window is left. */
  close(): Promise<void>;
}

/** Builds the dialogs, the shell and so on, and answers the pages that ask for them. */
export function registerHostServices(surroundings: ServiceSurroundings): HostServices {
  const { configDirPath, resourcePath, temporaryFolder, link, windowOf, log } = surroundings;
  const pages = new PageServices(link, windowOf);
  const places = new OpenPlaces({ ...surroundings, temporaryPath: temporaryFolder.path });
  const shell = new Shell(log);
  const pageOf = (window: HostWindow) => windowOf(window.id)?.chromiumPage ?? null;
  const clipboard = new Clipboard(pageOf, surroundings.selectText);
  const engines = new Engines({ configDirPath, resourcePath, log });
  const readers = new DatabaseReaders({
    programPath: join(resourcePath, 'host', 'database-reader.js'),
    databasePath: join(configDirPath, 'larchfield.db'),
  });

  const spelling = new Spelling(surroundings);

  const { createAuxiliaryWindow, desktopName = '', translate = text => text } = surroundings;
  const scriptPath = join(resourcePath, 'host', 'dialog.js');
  const windows = new DialogWindows({ link, scriptPath, createAuxiliaryWindow });
  const choosers = new FileChoosers({ windows, link, translate });
  const dialogs = new Dialogs({ pages, windows, choosers, places });
  const viewer = new FileViewer({ link, shell, createAuxiliaryWindow, log });
  const printing = new PrintWindows({ link, createAuxiliaryWindow, log });

  const bus = new DesktopBus(log);
  const notifications = new Notifications(bus, desktopName, () => translate(DESKTOP_TEXTS.click));
  onSessionEnd(bus, desktopName, surroundings.sessionEnds);

  answerEngineRequests(pages, engines);
  answerFileRequests(pages, places, temporaryFolder);
  answerFileHandovers(pages, places, pageOf);
  answerHttpRequests(pages);
  pages.answer('dns:mx-records', async (_window, domain) => {
    const records = await new Resolver(DNS_PATIENCE).resolveMx(domain);
    return records.map(({ exchange }) => exchange);
  });
  pages.answer('database:open', async (window, options) => {
    pages.whenPageEnds(window, () => void readers.closeWindow(window.id));
    await readers.open(window.id, options);
  });
  pages.answer('database:query', (window, sql, values = [], isBackground = false) =>
    readers.query(window.id, isBackground ? 'background' : 'foreground', { sql, values }),
  );
  pages.answer('shell:open-external', (_window, url) => shell.openExternal(url));
  pages.answer('shell:open-path', async (_window, path) => {
    try {
      return await shell.openPath(places.check(path, 'read'));
    } catch (error) {
      return (error as Error).message; // why not, as for a file that cannot be opened
    }
  });
  pages.hear('shell:show-item-in-folder', (_window, path) =>
    shell.showItemInFolder(places.check(path, 'read')),
  );
  const guests = new GuestPages(link, (window, name, news) =>
    pages.tell(window, 'guest:news', name, news),
  );
  pages.answer('guest:prepare', window => guests.follow(windowOf(window.id)!));
  pages.answer('spelling:languages', () => SPELLING_LANGUAGES);
  pages.answer('spelling:present-languages', () => presentLanguages(surroundings.profilePath));
  pages.answer('spelling:check-language', (_window, language) => spelling.checkLanguage(language));
  pages.answer('spelling:learn-word', (_window, word) => spelling.learnWord(word));
  pages.answer('spelling:unlearn-word', (_window, word) => spelling.unlearnWord(word));
  pages.answer('clipboard:write-text', (window, text) => clipboard.writeText(window, text));
  pages.answer('clipboard:write-image', (window, address) => clipboard.writeImage(window, address));

  return {
    dialogs,
    shell,
    secrets: new SecretStore(surroundings.untilAskable),
    clipboard,
    notifications,
    appearance: new Appearance(bus),
    createTrayIcon: options => new TrayIcon(bus, desktopName, options),
    files: {
      allow: path => places.allow(path),
      checkWriting: path => places.check(path, 'write'),
      show: async (path, title) => viewer.show(places.check(path, 'read'), title),
      print: (pagePath, title, save) => printing.open(places.check(pagePath, 'read'), title, save),
    },
    database: readers,
    engines,
    start: () => bus.open(),
    async tellWhyNoWindowOpens(error) {
      await showLastWords(translate(DESKTOP_TEXTS.noWindow), translate((error as Error).message));
    },
    pageStarts: window => pages.pageEnds(window),
    async close() {
      await notifications.closeAll();
      bus.close();
      spelling.end();
      await Promise.all([engines.close(), readers.close()]);
    },
  };
}
