import { rootURLForServer } from '../../config/service-root';
import { IdentityStore } from '../../flux/stores/identity-store';
import { wholeLink } from '../../utils/whole-link';
import { scrollToPlace } from './place-in-message';

/** The nearest element that has the attribute, even an empty one: the target itself or one around it. */
export function closestWith(attribute: 'href' | 'src', event: Event): Element | null {
  const target = event.target as Node;
  // By number, not by class: the classes of a frame are its own.
  const element =
    target.nodeType === Node.ELEMENT_NODE ? (target as Element) : target.parentElement;
  return element?.closest(`[${attribute}]`) ?? null;
}

/** Opens the link outside of the frame, which never leaves its document. */
export function followLink(frame: Element, event: MouseEvent): void {
  event.stopPropagation();
  const link = closestWith('href', event);
  if (!link) return;
  event.preventDefault();
  // The second half of a double click would open the page once more.
  if (event.detail > 1) return;
  const address = link.getAttribute('href')!.trim();
  if (/^file:/i.test(address)) return;
  if (address.startsWith('#')) return scrollToPlace(frame, link.ownerDocument, address);

  const href = wholeLink(address);
  if (href !== address) link.setAttribute('href', href);
  void open(href, event.metaKey);
}

async function open(href: string, metaKey: boolean): Promise<void> {
  const service = rootURLForServer('identity');
  if (!href.startsWith(service)) {
    AppEnv.windowEventHandler.openLink({ href, metaKey });
    return;
  }
  // The person is signed in to our own service already, only not in the browser.
  const path = href.slice(service.length);
  const signedIn = await IdentityStore.fetchSingleSignOnURL(path, {
    source: 'SingleSignOnEmail',
  }).catch(() => null);
  if (signedIn) AppEnv.windowEventHandler.openLink({ href: signedIn, metaKey });
}
