/** For the dark: the words in place of a picture that cannot be had are no picture. */
const MISSING = 'qz-missing';

/** Lets no picture be wider than the frame, and keeps its proportions when it is made smaller. */
export function adjustImages(doc: Document): void {
  const images = [...doc.body.querySelectorAll('img')];
  // All sizes first: each change would have the browser lay out the whole message for the next one.
  const limits = images.map(limitsOf);
  for (const [index, image] of images.entries()) {
    Object.assign(image.style, limits[index]);
    const source = image.getAttribute('src');
    // Some newsletters begin their addresses with encoded blanks.
    if (source?.startsWith('%20')) image.setAttribute('src', source.replace(/^(%20)+/, ''));
    const mark = () => image.classList.toggle(MISSING, image.complete && !image.naturalWidth);
    for (const type of ['load', 'error']) image.addEventListener(type, mark);
    mark();
  }
}

function limitsOf(image: HTMLImageElement): Partial<CSSStyleDeclaration> {
  const { style } = image;
  if (style.maxWidth || style.maxHeight) return {};
  const width = lengthOf(style.width || image.width);
  const height = lengthOf(style.height || image.height);
  if (!height) return { maxWidth: '100vw' };
  if (!width || width.unit !== height.unit) return {};
  return { maxWidth: '100vw', maxHeight: `${(100 * height.number) / width.number}vw` };
}

function lengthOf(length: string | number): { number: number; unit: string } | null {
  const [, digits = '', unit = ''] = /^([\d.]*)(.*)$/.exec(String(length))!;
  const number = Number(digits);
  return number ? { number, unit: unit || 'px' } : null;
}
