import { Platform, type Message } from 'quenby-exports';
import { findBodyUnsubscribeLink } from './body-unsubscribe-link';

export interface UnsubscribeOption {
  readonly type: 'https' | 'http' | 'mailto';
  readonly uri: string;
}

export type UnsubscribeMethod = 'one-click' | 'mailto' | 'web' | 'body-link';

export interface UnsubscribeInfo {
  readonly option: UnsubscribeOption;
  readonly method: UnsubscribeMethod;
}

export type OneClickResult =
  { readonly success: true } | { readonly success: false; readonly error: string };

const ONE_CLICK = 'List-Unsubscribe=One-Click';

/** How to leave the list that the message came from. Null when it names no way. */
export function getUnsubscribeInfo(message: Message): UnsubscribeInfo | null {
  const options = parseListUnsubscribeHeader(message.listUnsubscribe);
  const best = getBestUnsubscribeOption(options, supportsOneClick(message.listUnsubscribePost));
  if (best) return best;
  // A newsletter that the person has passed on is no list of theirs.
  const link = !message.isFromMe() && findBodyUnsubscribeLink(message);
  return link ? { option: { type: 'https', uri: link }, method: 'body-link' } : null;
}

/** The addresses in a List-Unsubscribe header that can be used, in its order. */
export function parseListUnsubscribeHeader(header: unknown): readonly UnsubscribeOption[] {
  if (typeof header !== 'string') return [];
  const options: UnsubscribeOption[] = [];
  // A "<" that is never closed must not have the rest searched anew from each of its letters.
  for (const part of header.split('>').slice(0, -1)) {
    const start = part.indexOf('<');
    if (start < 0) continue;
    const uri = part.slice(start + 1).trim();
    const scheme = /^(?:(https?):\/\/|(mailto):)/i.exec(uri);
    if (!scheme) continue;
    const type = (scheme[1] ?? scheme[2])!.toLowerCase() as UnsubscribeOption['type'];
    options.push({ type, uri });
  }
  return options;
}

export function supportsOneClick(listUnsubscribePost: string | null | undefined): boolean {
  return listUnsubscribePost?.trim() === ONE_CLICK;
}

export function getBestUnsubscribeOption(
  options: readonly UnsubscribeOption[],
  hasOneClickSupport: boolean,
): UnsubscribeInfo | null {
  const secure = options.find(({ type }) => type === 'https');
  // A page in a browser may not write to strangers' servers.
  if (hasOneClickSupport && secure && !Platform.isBrowser()) {
    return { option: secure, method: 'one-click' };
  }
  const mail = options.find(({ type }) => type === 'mailto');
  if (mail) return { option: mail, method: 'mailto' };
  const page = options[0];
  return page ? { option: page, method: 'web' } : null;
}

/** Leaves the list without a page or a mail in between. Never fails: the result tells the outcome. */
export async function performOneClickUnsubscribe(url: string): Promise<OneClickResult> {
  if (!/^https:\/\//i.test(url)) {
    return { success: false, error: 'One-click unsubscribe requires HTTPS URL' };
  }
  try {
    const response = await Platform.fetchFromAnywhere(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: ONE_CLICK,
      credentials: 'omit',
      redirect: 'error',
    });
    // Nobody reads the page that comes with the answer.
    void response.body?.cancel();
    if (response.ok) return { success: true };
    return { success: false, error: `Server returned ${response.status}: ${response.statusText}` };
  } catch (error) {
    const message = error instanceof Error ? error.message : '';
    const wasRedirected = /redirect/i.test(message);
    return {
      success: false,
      error: wasRedirected
        ? 'Server attempted redirect, which is not allowed for one-click unsubscribe'
        : message || 'Unknown error occurred',
    };
  }
}

export async function performWebUnsubscribe(url: string): Promise<void> {
  if (!/^https?:\/\/./i.test(url)) throw new Error('Invalid URL');
  await Platform.shellBridge.openExternal(url);
}
