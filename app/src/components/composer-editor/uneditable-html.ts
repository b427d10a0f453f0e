import { SanitizeTransformer } from '../../services/sanitize-transformer';
import { FetchingURLAttributes } from '../../services/sanitizer-lists';

/** Cleaned once, and not with every key. The texts that were cleaned first go first. */
const SANITIZE_CACHE_MAX = 100;

const cleaned = new Map<string, string>();

/** Somebody else's HTML as it may stand in our own document. */
export function sanitizeUneditableHtml(raw: string): string {
  if (!raw) return '';
  let html = cleaned.get(raw);
  if (html === undefined) {
    html = SanitizeTransformer.runSyncForAppDocument(raw);
    if (cleaned.size >= SANITIZE_CACHE_MAX) cleaned.delete(cleaned.keys().next().value!);
    cleaned.set(raw, html);
  }
  return html;
}

const LOCAL_ADDRESS = /^\s*(data|cid|quenby|blob):/i;

/**
 * Without anything that the browser would fetch from elsewhere: quoting a message must not tell its
 * sender more than reading it did.
 */
export function withoutRemoteContent(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const sheet of body.querySelectorAll('style')) sheet.remove();
  for (const element of body.querySelectorAll<HTMLElement>('*')) {
    for (const name of FetchingURLAttributes) {
      const address = element.getAttribute(name);
      // The addresses of a set stand side by side, and one of them is enough.
      const isLocal = address && name !== 'srcset' && LOCAL_ADDRESS.test(address);
      if (address && !isLocal) element.removeAttribute(name);
    }
    const style = element.getAttribute('style') ?? '';
    // The browser cannot say yet what a variable will load, and an escaped letter hides the word.
    if (/var\(|--|\\/i.test(style)) element.removeAttribute('style');
    else if (/url|image|src/i.test(style)) {
      removeRemoteStyles(element.style);
      // Another browser may know what this one passes over, and the draft is opened there as well.
      element.setAttribute('style', element.style.cssText);
    }
  }
  return body.innerHTML;
}

function removeRemoteStyles(style: CSSStyleDeclaration) {
  for (const name of [...style]) {
    const value = style.getPropertyValue(name);
    // It has none yet when it is set together with others, and a part of them depends on the element.
    if (value === '' || /(url|image|image-set|src)\(/i.test(value)) style.removeProperty(name);
  }
}
