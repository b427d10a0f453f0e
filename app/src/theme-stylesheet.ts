import { isRTL } from './intl';

/** The two looks of the browser build, whose style sheets are compiled with it. */
type Flavour = 'light' | 'dark';

/** Put in by the bundler. */
declare const __QUENBY_BUILD__: unknown;

/** Names the deployment, so that addresses can change with it; empty when there is none. */
export function buildStamp(): string {
  return typeof __QUENBY_BUILD__ === 'string' ? __QUENBY_BUILD__ : '';
}

export function themeStylesheetHref(theme: string): string {
  return addressOf('app-styles', theme);
}

/** What messages are shown with, in documents of their own. */
export function frameStylesheetHref(theme: string): string {
  return addressOf('email-frame', theme);
}

/** Style sheets are served without cache headers: only a new address makes browsers ask again. */
function addressOf(sheet: string, theme: string): string {
  const address = `./${sheet}-${flavourOf(theme)}${isRTL ? '-rtl' : ''}.css`;
  return buildStamp() ? `${address}?v=${buildStamp()}` : address;
}

export function applyBrowserThemeClass(theme: string): void {
  const body = globalThis.document?.body;
  if (!body) return;
  const former = [...body.classList].filter(name => name.startsWith('theme-ui-'));
  body.classList.remove(...former);
  body.classList.add(`theme-ui-${flavourOf(theme)}`);
}

function flavourOf(theme: string): Flavour {
  return theme === 'light' ? 'light' : 'dark';
}
