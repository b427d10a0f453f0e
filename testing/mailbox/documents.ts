/** A page with a heading and lines of text, as a PDF file. */
export function pdf(title: string, lines: readonly string[]): Buffer {
  // The euro sign must be replaced first: \x80 is its place in WinAnsiEncoding and survives the
  // next step, which would turn the sign itself into "?". Bare brackets or backslashes would break
  // the PDF string.
  const shown = (text: string) =>
    text
      .replaceAll('€', '\x80')
      // The built-in fonts know Latin letters only.
      .replace(/[^\x20-\xff]/g, '?')
      .replace(/[\\()]/g, '\\$&');
  // Lines are neither wrapped nor moved to a second page: they start at 735 and go down by 17, so
  // the 45th would stand at -13, below the page.
  const text = [
    `BT /F2 18 Tf 60 770 Td (${shown(title)}) Tj ET`,
    ...lines.map((line, i) => `BT /F1 11 Tf 60 ${735 - i * 17} Td (${shown(line)}) Tj ET`),
  ].join('\n');
  const font = (name: string) =>
    `<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`;
  // The position decides the object number, so references such as "4 0 R" depend on this order.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R ' +
      '/Resources << /Font << /F1 5 0 R /F2 6 0 R >> >> >>',
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
    font('Helvetica'),
    font('Helvetica-Bold'),
  ];
  let file = '%PDF-1.4\n';
  // Lengths count as byte offsets because latin1 writes each character as one byte.
  const starts = objects.map((object, i) => {
    const start = file.length;
    file += `${i + 1} 0 obj\n${object}\nendobj\n`;
    return start;
  });
  const rows = starts.map(start => `${String(start).padStart(10, '0')} 00000 n \n`).join('');
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${rows}`;
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file + table + trailer, 'latin1');
}

/** A table for spreadsheet programs. */
export const csv = (rows: readonly (readonly (string | number)[])[]) =>
  Buffer.from(rows.map(row => `${row.join(';')}\r\n`).join(''));
