import { quickMarkup } from '../services/quick-markup';
import { visibleText } from '../services/search/visible-text';
import { withReadStyles, withUnreadStyles } from '../services/unread-styles';

/** Addresses stand in the same brackets, such as <https://…> behind the words of a link, or <b.hill@…>. */
const ELEMENT =
  /<\/?(?:a|b|blockquote|body|br|center|code|div|em|font|h[1-6]|head|hr|html|i|img|li|meta|ol|p|pre|s|span|strong|style|table|tbody|td|th|tr|u|ul)(?=[\s/>])/i;
const LINE = /<(?:br|p|div|li|tr|h[1-6]|pre|meta)(?=[\s/>])/i;
const BRACKETED_ADDRESS = /<(?=(?:https?:|mailto:|tel:|[^\s<>@]+@)[^<>]*>)/gi;

/** The notes in a description as plain text. Some calendars write them as a web page. */
export function extractNotesFromDescription(description: string | null | undefined): string {
  const text = description ?? '';
  if (!ELEMENT.test(text)) return text;
  const html = text.replace(BRACKETED_ADDRESS, '&lt;');
  const page = new DOMParser().parseFromString(withUnreadStyles(quickMarkup(html)), 'text/html');
  const marked = [...page.querySelectorAll<HTMLMetaElement>('meta[itemprop="description"]')];
  if (marked.length > 0) return withReadStyles(marked.map(({ content }) => content).join('\n'));
  // A few formats within plain text leave its lines as they are.
  return visibleText(LINE.test(html) ? html : html.replaceAll('\n', '<br>'), { showsLinks: true });
}
