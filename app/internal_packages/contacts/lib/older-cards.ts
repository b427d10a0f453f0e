import { ContentLines } from 'quenby-exports';
import { textOfBytes } from './card-file-text';
import { withType } from './vcf-helpers';

type ContentLine = ContentLines.ContentLine;

const ENCODINGS = ['QUOTED-PRINTABLE', 'BASE64', '8BIT', '7BIT'];
/** A value that goes on in the next line after its "=". */
const ENCODED = /^[^:\r\n]*QUOTED-PRINTABLE[^:\r\n]*:(?:.*=\r?\n)*/gim;

/** Android's way to write a label of one's own. */
const OWN_LABEL = /;X-CUSTOM\((?:CHARSET=([^,()]*),)?(?:ENCODING=([^,()]*),)?([^()]*)\)/i;

/** The text with every encoded value on one line, as readers of lines expect it. */
export const withWholeValues = (text: string) =>
  text.replace(ENCODED, line => line.replace(/=\r?\n/g, ''));

/** A line of version 2.1, which old phones still write, in the words of version 3. */
export function newerLine(line: ContentLine): ContentLine {
  if (line.name === 'VERSION') return { ...line, value: '3.0' };
  const [own = '', ofCharset, ofEncoding = '', written = ''] =
    OWN_LABEL.exec(line.parameters) ?? [];
  const isCoded = ofEncoding.toUpperCase() === 'QUOTED-PRINTABLE';
  const label = isCoded ? textOf(written, ofCharset) : written;
  const others = { ...line, parameters: line.parameters.replace(own, '') };
  const words = ContentLines.parametersOf(others).flatMap(({ name, values }) =>
    values.map(value => ({ name, value })),
  );
  const encoding = words.find(({ value }) => ENCODINGS.includes(value.toUpperCase()));
  const charset = words.find(({ name }) => name === 'CHARSET')?.value;
  const types = words
    .filter(word => word.name === 'TYPE' && word !== encoding)
    .map(({ value }) => value);
  const bare = ['ENCODING', 'CHARSET', 'TYPE'].reduce(
    (each, name) => ContentLines.withParameter(each, name, null),
    others,
  );
  const coding = encoding?.value.toUpperCase();
  const parameters = [
    // Servers refuse a card with any other, such as one that an old phone has made up.
    ...(bare.parameters.match(/;[a-z\d-]+=(?:[^;"]|"[^"]*")*/gi) ?? []),
    coding === 'BASE64' && ';ENCODING=b',
    types.length > 0 && `;TYPE=${types.join(',')}`,
  ];
  const newer = {
    ...bare,
    parameters: parameters.filter(Boolean).join(''),
    value: coding === 'QUOTED-PRINTABLE' ? valueOf(textOf(line.value, charset)) : line.value,
  };
  const isText = coding !== 'BASE64' && !NOT_TEXT.includes(line.name);
  const escaped = isText ? withCommas(newer) : newer;
  return label ? withType(escaped, label) : escaped;
}

/** A comma parts the values of a list in these, or belongs to an address. */
const NOT_TEXT = ['CATEGORIES', 'GEO', 'URL', 'SOURCE', 'PHOTO', 'LOGO', 'SOUND', 'KEY'];
/** They have one value in all versions, though not every program marks the commas in it. */
const SINGLE_FIELDS = ['FN', 'ORG', 'TITLE', 'ROLE', 'NOTE'];

/** As servers expect it: they refuse "Firm, Ltd." otherwise, or keep what stands before the comma. */
export const withSingleText = (line: ContentLine) =>
  SINGLE_FIELDS.includes(line.name) ? withCommas(line) : line;

/** Marks the commas of a text that are not marked yet. */
const withCommas = (line: ContentLine): ContentLine => ({
  ...line,
  value: line.value.replace(/\\.|,/gs, sign => (sign === ',' ? '\\,' : sign)),
});

const valueOf = (text: string) => text.replace(/\r?\n/g, '\\n');

function textOf(value: string, charset?: string): string {
  const bytes = value
    .split(/(=[\dA-F]{2})/i)
    .flatMap(part =>
      /^=[\dA-F]{2}$/i.test(part)
        ? [Number.parseInt(part.slice(1), 16)]
        : [...new TextEncoder().encode(part)],
    );
  return textOfBytes(new Uint8Array(bytes), charset);
}
