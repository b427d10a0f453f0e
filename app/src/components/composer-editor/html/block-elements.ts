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
