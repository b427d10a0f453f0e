import { deliverBrowserIpc } from '../../platform/ipc';
import { resolveHref, type LinkToOpen } from '../links';

/** What the browser hands on to whatever the person has for it. */
const OPENABLE = ['http:', 'https:', 'tel:', 'sms:', 'callto:', 'xmpp:'];

/** Opens a link in a tab of its own, which cannot reach this one; mail links open a composer. */
export function openWebLink(link: string | LinkToOpen): void {
  const address = addressOf(link);
  if (!address) return;
  if (/^mailto:/i.test(address)) {
    deliverBrowserIpc('mailto', address);
    return;
  }
  if (!URL.canParse(address, document.baseURI)) return;
  const { protocol, href } = new URL(address, document.baseURI);
  if (OPENABLE.includes(protocol)) window.open(href, '_blank', 'noopener,noreferrer');
  else console.warn(`[quenby] refusing to open a ${protocol} link`);
}

/** A click in the page must not lead the client itself away. */
export function followWebLinks(): void {
  document.addEventListener('click', event => {
    const { target } = event;
    if (!(target instanceof Element) || resolveHref(target) === undefined) return;
    // Files are saved by such a link.
    if (target.closest('a[download]')) return;
    event.preventDefault();
    if (!target.closest('.no-open-link-events')) openWebLink(event);
  });
}

function addressOf(link: string | LinkToOpen): string | undefined {
  if (typeof link === 'string') return link;
  const { href, target, currentTarget } = link;
  if (href) return href;
  return typeof target === 'string' ? target : resolveHref(target ?? currentTarget);
}
