import {
  InlineStyleTransformer,
  SanitizeTransformer,
  visibleText,
  withoutRemoteContent,
} from 'quenby-exports';

/** What an assistant has written, as it may stand in a draft. */
export async function draftTextOf(written: string, isHTML: boolean): Promise<string> {
  const clean = SanitizeTransformer.runSync(written);
  if (isHTML) return standingAlone(clean);
  // Assistants are asked for HTML. Without any they have written "5 > 4" as people read it.
  if (!/<[a-z]/i.test(clean)) return written;
  return visibleText(await standingAlone(clean), { showsLinks: true, isDraft: true });
}

/**
 * The composer loads the pictures of a draft. By the address of one, a mail that has tricked the assistant would get
 * what this has read, before anybody sends the draft.
 */
async function standingAlone(clean: string): Promise<string> {
  const styled = await InlineStyleTransformer.run(clean);
  // Last: rules of style sheets load nothing until they stand in the elements.
  const { body } = new DOMParser().parseFromString(withoutRemoteContent(styled), 'text/html');
  // Empty frames would be left.
  for (const picture of body.querySelectorAll<HTMLImageElement>('img:not([src])')) {
    picture.replaceWith(picture.alt);
  }
  return body.innerHTML;
}
