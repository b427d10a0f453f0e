import { announcement } from '../../flux/announcement';
import { applyBrowserThemeClass, themeStylesheetHref } from '../../theme-stylesheet';
import { DARK_THEME_NAME, LIGHT_THEME_NAME } from '../../themes/theme-choice';
import { Disposable } from '../../utils/disposable';

export type Flavour = 'light' | 'dark';

const KEY = 'quenby.theme';
const LINK_ID = 'quenby-theme';
const BETWEEN_ATTEMPTS_MS = 2000;

/** Telephones colour what they show around the page: like the app bar, which is `@frame` in both looks. */
const COLOUR_AROUND_PAGE: Readonly<Record<Flavour, string>> = { light: '#f3f1ed', dark: '#16171b' };

/** Which of its two looks the browser client has here. */
export function storedFlavour(): Flavour {
  return localStorage.getItem(KEY) === 'light' ? 'light' : 'dark';
}

/** The browser client's look. The build has compiled a style sheet for each. */
export class BrowserThemes {
  private readonly didChange = announcement<[]>();

  /** Resolves when the page has its styles. Without them, nobody could use what it shows. */
  async loadStylesheet(): Promise<void> {
    markPage(storedFlavour());
    while (!(await this.addStylesheet())) {
      await new Promise(resolve => setTimeout(resolve, BETWEEN_ATTEMPTS_MS));
    }
  }

  /** Resolves with whether it came. */
  private addStylesheet(): Promise<boolean> {
    document.getElementById(LINK_ID)?.remove();
    const link = document.createElement('link');
    const href = themeStylesheetHref(storedFlavour());
    Object.assign(link, { id: LINK_ID, rel: 'stylesheet', href });
    return new Promise(resolve => {
      link.addEventListener('load', () => resolve(true));
      link.addEventListener('error', () => resolve(false));
      document.head.append(link);
    });
  }

  onDidChangeActiveThemes(callback: () => void): Disposable {
    return new Disposable(this.didChange.listen(callback));
  }

  /** Any dark theme of the desktop means the dark look here. */
  setActiveTheme(name = ''): void {
    const flavour = /dark/i.test(name) ? 'dark' : 'light';
    localStorage.setItem(KEY, flavour);
    const link = document.getElementById(LINK_ID);
    markPage(flavour);
    if (!(link instanceof HTMLLinkElement)) return;
    // Some mix their colours with those of the page, which are the former ones until then.
    link.onload = link.onerror = () => this.didChange();
    link.href = themeStylesheetHref(flavour);
  }

  getActiveTheme() {
    return { name: storedFlavour() === 'dark' ? DARK_THEME_NAME : LIGHT_THEME_NAME };
  }

  getBaseTheme() {
    return { ...this.getActiveTheme(), getStylesheetsPath: () => null, loadStylesheet() {} };
  }

  forceBaseTheme(): void {}

  /** It came with the page's own. */
  cssContentsOfStylesheet(): string {
    return '';
  }

  getEmailTextColor(): string {
    return storedFlavour() === 'dark' ? '#ededef' : '#2a2d33';
  }

  /** Paper is white. */
  styleTagsForPaper(): string {
    const address = new URL(themeStylesheetHref('light'), document.baseURI);
    return `<link rel="stylesheet" href="${address}">`;
  }
}

function markPage(flavour: Flavour) {
  applyBrowserThemeClass(flavour);
  document
    .querySelector('meta[name="theme-color"]')
    ?.setAttribute('content', COLOUR_AROUND_PAGE[flavour]);
}
