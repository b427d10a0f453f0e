import { quickMarkup } from './quick-markup';
import { DroppedElements } from './reopened-elements';
import { isTooNested, UnreadAttributes, withReadStyles, withUnreadStyles } from './unread-styles';

/**
 * The text of a draft for a parser that reads its styles, too. Another program may have saved it with a hostile mail
 * below it as it came: whatever in that could hold up or end the window is left out.
 */
export function harmlessMarkup(html: string): string {
  // Whoever knows our names for unread styles could hide one behind another.
  const text = withReadStyles(quickMarkup(html));
  const page = new DOMParser().parseFromString(withUnreadStyles(text), 'text/html');
  let isChanged = false;
  for (const element of page.querySelectorAll(['style', ...DroppedElements].join())) {
    if (element.localName === 'style' && !isTooNested(element.textContent)) continue;
    element.remove();
    isChanged = true;
  }
  for (const name of UnreadAttributes) {
    for (const element of page.querySelectorAll(`[${name}]`)) {
      if (!isTooNested(element.getAttribute(name)!)) continue;
      element.removeAttribute(name);
      isChanged = true;
    }
  }
  // What is written anew may be read in another way.
  return isChanged ? harmlessMarkup(page.documentElement.outerHTML) : text;
}
