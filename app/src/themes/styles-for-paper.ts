import type { LessCompileCache } from '../compile-cache-less';
import type { ManagedStyle } from '../style-manager';

/** The style sheets of a window as markup, with the colours that `light` compiles into them. */
export function styleTagsForPaper(
  sheets: readonly ManagedStyle[],
  light: LessCompileCache,
): string {
  light.prepare(sheets.filter(isLess).map(({ sourcePath }) => sourcePath!));
  return sheets
    .map(sheet => {
      const tag = sheet.cloneNode(true) as HTMLStyleElement;
      tag.textContent = cssOnPaper(sheet, light);
      return tag.outerHTML;
    })
    .join('\n');
}

function cssOnPaper(sheet: ManagedStyle, light: LessCompileCache): string | null {
  if (!isLess(sheet)) return sheet.textContent;
  try {
    return light.read(sheet.sourcePath!);
  } catch {
    // It is broken, or needs something that only the theme of the window has.
    return sheet.textContent;
  }
}

const isLess = ({ sourcePath }: ManagedStyle) => sourcePath?.endsWith('.less') ?? false;
