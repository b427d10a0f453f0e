import { quickMarkup } from '../../../services/quick-markup';
import { withReadStyles, withUnreadStyles } from '../../../services/unread-styles';

/** The text that a person would read in a piece of HTML, without its styles and scripts. */
export function extractTextFromHtml(
  html: string | null | undefined,
  { maxLength }: { readonly maxLength?: number } = {},
): string {
  if (!html?.trim()) return '';
  const source = maxLength && html.length > maxLength ? html.slice(0, maxLength) : html;
  const { body } = new DOMParser().parseFromString(
    withUnreadStyles(quickMarkup(source)),
    'text/html',
  );
  for (const element of body.querySelectorAll('style, script')) element.remove();
  return withReadStyles(body.textContent ?? '').trim();
}

/** Text as it can stand anywhere in HTML, in plain ASCII. */
export function encodeHTMLEntities(value: string): string {
  return value
    .replaceAll('&', '&amp;')
    .replace(/[\ud800-\udbff][\udc00-\udfff]/g, pair => `&#${pair.codePointAt(0)};`)
    .replace(/[^ -~]|"/g, unit => `&#${unit.charCodeAt(0)};`)
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');
}
