import { localized } from '../intl';
import { appBridge, shellBridge } from '../platform';
import { wholeLink } from '../utils/whole-link';

export interface LinkToOpen {
  readonly href?: string;
  readonly target?: EventTarget | null;
  readonly currentTarget?: EventTarget | null;
  /** Leaves the program that opens the link in the background. */
  readonly metaKey?: boolean;
}

/** Parts of the program itself. A stranger's link may lead to a conversation, and nowhere else. */
const OUR_OWN_HOSTS = /^(notification-.*|open-inbox|open-preferences|plugins)$/i;

let hasToldOfFailure = false;

/** Opens a link where it belongs: in the client, or with the system's program for it. */
export function openLink({ href, target, currentTarget, metaKey = false }: LinkToOpen): void {
  const written = href || resolveHref(target ?? currentTarget);
  if (!written) return;
  if (target instanceof Element && target.closest('.no-open-link-events')) return;

  const link = wholeLink(written);
  const scheme = link.split(':', 1)[0]!.toLowerCase();
  // Links that others have drawn come without their element: what they say was written by anybody.
  const isOurs = target instanceof Element;
  if (scheme === 'mailto' || (scheme === 'quenby' && (isOurs || leadsToConversation(link)))) {
    appBridge.openUrl(withLegalCharacters(link));
  } else if (['http', 'https', 'tel'].includes(scheme)) {
    openOutside(link, metaKey);
  }
}

/** The link of the element, or of the nearest one around it that has any. */
export function resolveHref(element: unknown): string | undefined {
  if (!(element instanceof Element)) return undefined;
  return element.closest('[href]')?.getAttribute('href') ?? undefined;
}

const ILLEGAL = /%(?![\dA-Fa-f]{2})|[^\w\-.~:/?#[\]@!$&'()*+,;=%]/gu;

/** Encodes what no link may hold. What is encoded already stays so, and so does its meaning. */
export function withLegalCharacters(link: string): string {
  return link.replace(ILLEGAL, encodeURIComponent);
}

function leadsToConversation(link: string): boolean {
  const { host } = new URL(link);
  return host !== '' && !OUR_OWN_HOSTS.test(host);
}

async function openOutside(link: string, inBackground: boolean) {
  try {
    await shellBridge.openExternal(link, { activate: !inBackground });
  } catch (error) {
    const { message } = error as Error;
    if (hasToldOfFailure) {
      console.error(`Failed to open link: ${message}`);
      return;
    }
    hasToldOfFailure = true;
    void AppEnv.showErrorDialog({
      title: localized('Failed to Open Link'),
      message: localized('Quenby was unable to open the link in your browser.\n\n%@', message),
    });
  }
}
