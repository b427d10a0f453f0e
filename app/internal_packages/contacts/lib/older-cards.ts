import { ContentLines } from 'quenby-exports';

type ContentLine = ContentLines.ContentLine;

const ENCODINGS = ['QUOTED-PRINTABLE', 'BASE64', '8BIT', '7BIT'];
/** A value that goes on in the next line after its "=". */
const ENCODED = /^[^:\r\n]*QUOTED-PRINTABLE[^:\r\n]*:(?:.*=\r?\n)*/gim;

/** The text with every encoded value on one line, as readers of lines expect it. */
export const withWholeValues = (text: string) =>
  text.replace(ENCODED, line => line.replace(/=\r?\n/g, ''));

/** A line of version 2.1, which old phones still write, in the words of version 3. */
export function newerLine(line: ContentLine): ContentLine {
  if (line.name === 'VERSION') return { ...line, value: '3.0' };
  const words = ContentLines.parametersOf(line).flatMap(({ name, values }) =>
    values.map(value => ({ name, value })),
  );
  const encoding = words.find(({ value }) => ENCODINGS.includes(value.toUpperCase()));
  const charset = words.find(({ name }) => name === 'CHARSET')?.value;
  const types = words.filter(word => word.name === 'TYPE' && word !== encoding);
  const bare = ['ENCODING', 'CHARSET', 'TYPE'].reduce(
    (each, name) => ContentLines.withParameter(each, name, null),
    line,
  );
  const coding = encoding?.value.toUpperCase();
  const parameters = [
    bare.parameters,
    coding === 'BASE64' && ';ENCODING=b',
    types.length > 0 && `;TYPE=${types.map(({ value }) => value).join(',')}`,
  ];
  return {
    ...bare,
    parameters: parameters.filter(Boolean).join(''),
    value: coding === 'QUOTED-PRINTABLE' ? decoded(line.value, charset) : line.value,
  };
}

function decoded(value: string, charset = 'utf-8'): string {
  const bytes = value
    .split(/(=[\dA-F]{2})/i)
    .flatMap(part =>
      /^=[\dA-F]{2}$/i.test(part)
        ? [Number.parseInt(part.slice(1), 16)]
        : [...new TextEncoder().encode(part)],
    );
  const text = new TextDecoder(charset).decode(new Uint8Array(bytes));
  return text.replace(/\r?\n/g, '\\n').replace(/,/g, '\\,');
}
