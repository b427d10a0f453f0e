import { ContentLines } from 'quenby-exports';

const TYPES = ['jpeg', 'png', 'gif', 'webp', 'bmp'];
const INSIDE = /^data:image\/(\w+);base64,([\w+/=]+)$/i;
const BASE64 = /^[\w+/=]+$/;

/** The picture inside the card. One that lies elsewhere is not loaded: that would tell who looks. */
export function photoOfCard(lines: readonly ContentLines.ContentLine[]): string | undefined {
  const line = lines.find(({ name }) => name === 'PHOTO');
  if (!line) return undefined;
  const value = line.value.replace(/\s|\\(?=[,;])/g, '');
  const [, type = '', data = ''] = INSIDE.exec(value) ?? [];
  if (data) return pictureOf(type, data);
  const parameters = ContentLines.parametersOf(line).flatMap(({ values }) => values);
  const isInside = parameters.some(each => /^(?:b|base64)$/i.test(each));
  if (!isInside || !BASE64.test(value)) return undefined;
  const named = parameters
    .map(each => each.toLowerCase().replace(/^image\//, ''))
    .find(each => TYPES.includes(each));
  return pictureOf(named ?? 'jpeg', value);
}

const pictureOf = (type: string, data: string) =>
  TYPES.includes(type.toLowerCase().replace('jpg', 'jpeg'))
    ? `data:image/${type};base64,${data}`
    : undefined;
