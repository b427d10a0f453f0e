import {
  InlineStyleTransformer,
  SanitizeTransformer,
  visibleText,
  withoutOwnColors,
  withoutRemoteContent,
} from 'quenby-exports';
import { withoutHidden } from '../shown-html';

/** What an assistant has written, as it may stand in a draft. */
export async function draftTextOf(written: string, isHTML: boolean): Promise<string> {
  const clean = SanitizeTransformer.runSync(written);
  // Assistants are asked for HTML. Without any they have written "5 > 4" as people read it.
  if (!isHTML && !/<[a-z]/i.test(clean)) return written;
  const text = await standingAlone(clean);
  return isHTML ? withOpenQuotes(text) : visibleText(text, { showsLinks: true, isDraft: true });
}

/**
 * A mail may have tricked the assistant into sending on what this has read. The composer loads the pictures of a
 * draft: an address of one would have told it before anybody sends. And whoever reads the draft before has to see
 * all that leaves.
 */
async function standingAlone(clean: string): Promise<string> {
  const styled = await InlineStyleTransformer.run(clean);
  // The editor keeps no background of a page, and would show white letters on white.
  const drawn = withoutOwnColors(styled);
  // Last: rules of style sheets load nothing until they stand in the elements.
  return withoutHidden(withoutRemoteContent(drawn), body => {
    // Empty frames would be left.
    for (const picture of body.querySelectorAll<HTMLImageElement>('img:not([src])')) {
      picture.replaceWith(picture.alt);
    }
    // The window has rules of its own for some names.
    for (const element of body.querySelectorAll('[class]')) element.removeAttribute('class');
  });
}

/** The composer folds quotes away, since the person knows what they answer. These can say anything. */
function withOpenQuotes(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  for (const quote of body.querySelectorAll('blockquote')) {
    const block = document.createElement('div');
    block.style.fontStyle = 'italic';
    block.append(...quote.childNodes);
    quote.replaceWith(block);
  }
  return body.innerHTML;
}
