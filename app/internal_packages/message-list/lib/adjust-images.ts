/** Lets no picture be wider than the frame, and keeps its proportions when it is made smaller. */
export function adjustImages(doc: Document): void {
  for (const image of doc.body.querySelectorAll('img')) {
    limitSize(image);
    const source = image.getAttribute('src');
    // Some newsletters begin their addresses with encoded blanks.
    if (source?.startsWith('%20')) image.setAttribute('src', source.replace(/^(%20)+/, ''));
  }
}

function limitSize(image: HTMLImageElement): void {
  const { style } = image;
  if (style.maxWidth || style.maxHeight) return;
  const width = lengthOf(style.width || image.width);
  const height = lengthOf(style.height || image.height);
  if (!height) {
    style.maxWidth = '100vw';
  } else if (width && width.unit === height.unit) {
    style.maxWidth = '100vw';
    style.maxHeight = `${(100 * height.number) / width.number}vw`;
  }
}

function lengthOf(length: string | number): { number: number; unit: string } | null {
  const [, digits = '', unit = ''] = /^([\d.]*)(.*)$/.exec(String(length))!;
  const number = Number(digits);
  return number ? { number, unit: unit || 'px' } : null;
}
