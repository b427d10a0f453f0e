/** A line to choose, as every program writes it: a text up to the next tag, which ends it. */
const OPTION_OF_TEXT = String.raw`(?:[^<>"']|"[^"<>]*"|'[^'<>]*')*>[^<]*</?(?:option|optgroup|select|datalist)(?=[\s/>])`;
const OTHER_OPTION = new RegExp(String.raw`<option(?=[\s/>])(?!${OPTION_OF_TEXT})`, 'gi');

const ISOLATED = /<(\/?)bdi(?=[\s/>])/gi;
/** Of two directions the parser takes the first. */
const WITH_DIRECTION = /<bdi(?=\s[^<>]{0,200}(?<=\s)dir\s*=)/gi;
const CANVAS = /<(\/?)canvas(?=[\s/>])/gi;

/**
 * The same text without elements that look at all they hold whenever the parser adds something to them. With some ten
 * thousand comments in one of these, it would be busy for minutes.
 */
export function withoutWatchfulElements(html: string): string {
  return (
    html
      .replace(OTHER_OPTION, '<wbr')
      // Only scripts could draw on it, and what it holds is for those who see no drawing.
      .replace(CANVAS, '<$1wbr')
      // Means the same, and an attribute can wait until all is read.
      .replace(WITH_DIRECTION, '<span')
      .replace(ISOLATED, (_, slash: string) => (slash ? '</span' : '<span dir="auto"'))
  );
}
