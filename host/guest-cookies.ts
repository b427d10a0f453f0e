import type { ChromiumPage } from './chromium-page';

/**
 * For Chromium a guest lies within another site, where it takes only cookies that are marked for that. The
 * pages on which people sign in use others. What a guest keeps is its own, and goes with the window: so it
 * gets all its cookies, with the mark.
 */
export const KEEP_COOKIES = `(() => {
  const { get, set } = Object.getOwnPropertyDescriptor(Document.prototype, 'cookie');
  const refused = /;\\s*(samesite|secure|httponly)\\b[^;]*/gi;
  Object.defineProperty(Document.prototype, 'cookie', {
    configurable: true,
    get,
    set(line) {
      set.call(this, String(line).replace(refused, '') + '; SameSite=None; Secure');
    },
  });
})()`;

interface RefusedCookie {
  /** As the server has sent it. */
  readonly cookieLine: string;
  readonly blockedReasons: readonly string[];
}

/** Those of an answer that Chromium has refused only because the page lies within ours. */
export function refusedCookies(cookies: readonly RefusedCookie[]): string[] {
  return cookies
    .filter(({ blockedReasons }) => blockedReasons.some(reason => reason.includes('SameSite')))
    .map(({ cookieLine }) => cookieLine);
}

/** While a guest goes to another page, this waits until it is there. */
export function giveCookies(guest: ChromiumPage, cookies: readonly string[]): void {
  if (cookies.length > 0) guest.evaluate(scriptWith(cookies)).catch(() => {}); // it has gone
}

/** Takes the place of an answer that leads on: the next request has to bring the cookies already. */
export function pageThatLeadsOn(cookies: readonly string[], address: string): string {
  return `<!doctype html><script>${scriptWith(cookies)}location.replace(${quoted(address)})</script>`;
}

const scriptWith = (cookies: readonly string[]) =>
  cookies.map(cookie => `document.cookie=${quoted(cookie)};`).join('');

const quoted = (text: string) => JSON.stringify(text).replaceAll('<', '\\u003c');
