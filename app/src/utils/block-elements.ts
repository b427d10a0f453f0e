const BLOCK_TAGS: ReadonlySet<string> = new Set(
  (
    'address article aside blockquote body center dd details dialog dir div dl dt fieldset ' +
    'figcaption figure footer form h1 h2 h3 h4 h5 h6 header hr legend li main menu nav ol p pre ' +
    'search section signature summary table tbody td tfoot th thead tr ul'
  ).split(' '),
);

const BLOCK_DISPLAY = /^(block|flex|grid|list-item|table|flow-root)/;

/** Whether the text before and after it stands on other lines. */
export function isBlockLevel(element: Element): boolean {
  const { display } = (element as HTMLElement).style;
  return BLOCK_TAGS.has(element.localName) || BLOCK_DISPLAY.test(display);
}

/** Whether it is a line or a paragraph by itself, and no box or page around several. */
export function isParagraph(element: Element): boolean {
  if (element.matches('p, li')) return true;
  if (!isBlockLevel(element) || element.matches('blockquote, pre')) return false;
  return ![...element.querySelectorAll('*')].some(
    each => isBlockLevel(each) || (each.localName === 'br' && each.nextSibling),
  );
}
