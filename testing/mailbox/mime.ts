import iconv from 'iconv-lite';
import { headerDate } from './local-time';
import { escapeHtml, type Written } from './mail-programs';
import type { Person } from './people';

export interface AttachedFile {
  readonly name: string;
  readonly type: string;
  readonly content: Buffer;
  /** Set for pictures that the HTML shows by `cid:`. */
  readonly contentId?: string;
  /** Not below the text, though that doesn't name it. */
  readonly isInText?: boolean;
}

/**
 * How a program puts files between the paragraphs: as parts that follow one another, the same beside a plain
 * text, or as what the HTML names in an `<img>` or an `<object>`.
 */
export type FilesInText = 'mixed' | 'alternative' | 'img' | 'object';

export interface Letter extends Partial<Written> {
  readonly from: Person;
  readonly to: readonly Person[];
  readonly cc?: readonly Person[];
  readonly subject: string;
  readonly date: Date;
  /** Without angle brackets, like all ids here. */
  readonly messageId: string;
  readonly references?: readonly string[];
  readonly headers?: Readonly<Record<string, string>>;
  readonly files?: readonly AttachedFile[];
  /** Otherwise those without a `contentId` lie below the text. */
  readonly filesInText?: FilesInText;
  readonly calendar?: {
    readonly method: 'REQUEST' | 'REPLY' | 'CANCEL';
    readonly text: string | Buffer;
  };
  /** Signs the content, with the headers that belong to it. */
  readonly seal?: (content: string) => string;
}

/**
 * The message as it travels. The mail library's own composer takes 2 ms for each, which is minutes for
 * a large mailbox.
 */
export function compose(letter: Letter): Buffer {
  const references = letter.references?.map(id => `<${id}>`) ?? [];
  const headers: Record<string, string | undefined> = {
    From: addresses([letter.from]),
    To: letter.to.length ? addresses(letter.to) : undefined,
    Cc: letter.cc?.length ? addresses(letter.cc) : undefined,
    Subject: words(letter.subject),
    Date: headerDate(letter.date),
    'Message-ID': `<${letter.messageId}>`,
    'In-Reply-To': references.at(-1),
    References: references.length ? references.join('\r\n ') : undefined,
    ...letter.headers,
    'MIME-Version': '1.0',
  };
  const lines = Object.entries(headers)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}: ${value}\r\n`);
  const { seal = (text: string) => text } = letter;
  return Buffer.from(lines.join('') + seal(content(letter)), 'latin1');
}

const boundaryOf = ({ messageId }: Letter, name: string) =>
  `=_${name}_${messageId.replace(/@.*/, '')}`;

/** The parts and their headers, one character for each byte. */
function content(letter: Letter): string {
  if (letter.filesInText) return contentWithFiles(letter, letter.filesInText);
  const boundary = (name: string) => boundaryOf(letter, name);
  const { files = [], calendar } = letter;
  const shown = files.filter(file => file.contentId !== undefined);
  const attached = files.filter(file => file.contentId === undefined);

  let html = letter.html === undefined ? undefined : textPart('html', letter.html, letter.from);
  if (html && shown.length)
    html = multipart('related', boundary('rel'), [html, ...shown.map(filePart)]);
  const alternatives = [
    letter.text === undefined ? undefined : textPart('plain', letter.text, letter.from),
    html,
    calendar && calendarPart(calendar.text, calendar.method),
  ].filter(part => part !== undefined);
  const body =
    alternatives.length === 1
      ? alternatives[0]!
      : multipart('alternative', boundary('alt'), alternatives);
  return attached.length
    ? multipart('mixed', boundary('mix'), [body, ...attached.map(filePart)])
    : body;
}

/** A file behind each paragraph. */
function contentWithFiles(letter: Letter, form: FilesInText): string {
  const { text = '', files = [], from } = letter;
  const paragraphs = text.split('\n\n');
  const html = paragraphs.map(paragraph => `<div>${escapeHtml(paragraph)}</div>`);
  if (form === 'mixed' || form === 'alternative') {
    const texts =
      form === 'mixed'
        ? paragraphs.map(paragraph => textPart('plain', paragraph, from))
        : html.map(paragraph => textPart('html', paragraph, from));
    const parts = texts.flatMap((part, i) => [
      part,
      ...files.slice(i, i + 1).map(file => filePart({ ...file, isInText: true })),
    ]);
    const mixed = multipart('mixed', boundaryOf(letter, 'mix'), parts);
    if (form === 'mixed') return mixed;
    return multipart('alternative', boundaryOf(letter, 'alt'), [
      textPart('plain', text, from),
      mixed,
    ]);
  }
  const named = files.map((file, i) => ({ ...file, contentId: `${i}.${letter.messageId}` }));
  const shown = named.map(({ contentId, name, type }) => {
    if (form === 'object')
      return `<object type="application/x-apple-msg-attachment" data="cid:${contentId}"></object>`;
    return type.startsWith('image/') ? `<img src="cid:${contentId}" alt="${name}">` : '';
  });
  const page = html.map((paragraph, i) => paragraph + (shown[i] ?? '')).join('\r\n');
  return multipart('alternative', boundaryOf(letter, 'alt'), [
    textPart('plain', text, from),
    multipart('related', boundaryOf(letter, 'rel'), [
      textPart('html', `<html><body>${page}</body></html>`, from),
      ...named.map(filePart),
    ]),
  ]);
}

function multipart(kind: string, boundary: string, parts: readonly string[]): string {
  return (
    `Content-Type: multipart/${kind}; boundary="${boundary}"\r\n\r\n` +
    `${parts.map(part => `--${boundary}\r\n${part}\r\n`).join('')}--${boundary}--\r\n`
  );
}

function textPart(kind: 'plain' | 'html', text: string, { program, language }: Person): string {
  const content = text.replace(/\r?\n/g, '\r\n');
  const part = (charset: string, encoding: string, body: string) =>
    `Content-Type: text/${kind}; charset="${charset}"\r\nContent-Transfer-Encoding: ${encoding}\r\n\r\n${body}`;

  if (program === 'plain' && !/[^\x00-\xff]/.test(content)) {
    // Old habits: one byte for each letter, sent as it is.
    return part('iso-8859-1', '8bit', content);
  }
  if (language === 'zh')
    return part('gb18030', 'base64', base64(Buffer.from(iconv.encode(content, 'gb18030'))));
  if (language === 'ja' || language === 'he' || language === 'ar') {
    return part('UTF-8', 'base64', base64(Buffer.from(content)));
  }
  return part('UTF-8', 'quoted-printable', quotedPrintable(content));
}

const calendarPart = (text: string | Buffer, method: string) =>
  `Content-Type: text/calendar; charset="UTF-8"; method=${method}\r\n` +
  `Content-Transfer-Encoding: base64\r\n\r\n${base64(typeof text === 'string' ? Buffer.from(text) : text)}`;

function filePart({ name, type, content, contentId, isInText }: AttachedFile): string {
  const disposition = isInText || contentId !== undefined ? 'inline' : 'attachment';
  const headers =
    `Content-Type: ${type}; name="${words(name)}"\r\n` +
    `Content-Disposition: ${disposition}; filename${parameter(name)}\r\n` +
    (contentId === undefined ? '' : `Content-ID: <${contentId}>\r\n`);
  // Servers look into mail within mail, which is never encoded as a whole.
  if (type === 'message/rfc822') return `${headers}\r\n${content.toString('latin1')}`;
  return `${headers}Content-Transfer-Encoding: base64\r\n\r\n${base64(content)}`;
}

const isAscii = (text: string) => !/[^\x20-\x7e]/.test(text);

const parameter = (value: string) =>
  isAscii(value) ? `="${value}"` : `*=UTF-8''${encodeURIComponent(value)}`;

/** Known encodings of names and attachments, which come again and again. */
const knownWords = new Map<string, string>();
const knownBase64 = new WeakMap<Buffer, string>();

/** Header text; what is not ASCII goes into encoded words of at most 75 characters. */
function words(text: string): string {
  if (isAscii(text)) return text;
  const known = knownWords.get(text);
  if (known !== undefined) return known;
  const pieces: string[] = [];
  let piece = '';
  for (const character of text) {
    if (Buffer.byteLength(piece + character) > 42) {
      pieces.push(piece);
      piece = '';
    }
    piece += character;
  }
  const encoded = [...pieces, piece]
    .map(part => `=?UTF-8?B?${Buffer.from(part).toString('base64')}?=`)
    .join('\r\n ');
  if (knownWords.size < 10_000) knownWords.set(text, encoded);
  return encoded;
}

const addresses = (people: readonly Person[]) =>
  people
    .map(
      ({ name, email }) =>
        `${/[,.@"]/.test(name) && isAscii(name) ? `"${name}"` : words(name)} <${email}>`,
    )
    .join(',\r\n ');

function base64(content: Buffer): string {
  let encoded = knownBase64.get(content);
  if (encoded === undefined) {
    encoded = content.toString('base64').replace(/.{76}/g, '$&\r\n');
    knownBase64.set(content, encoded);
  }
  return encoded;
}

const NEEDS_CODE = /[^\r\n\t\x20-\x3c\x3e-\x7e]|[ \t](?=\r\n)/g;

/** For text that is mostly ASCII: readable, with "=C3=A9" for an é and lines of at most 76. */
const quotedPrintable = (text: string) =>
  Buffer.from(text)
    .toString('latin1')
    .replace(
      NEEDS_CODE,
      byte => `=${byte.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`,
    )
    .replace(/[^\r\n]{70}(?=[^\r\n]{4})/g, line => {
      // A line may end anywhere but within a code.
      const end = line.lastIndexOf('=') > 67 ? line.lastIndexOf('=') : line.length;
      return `${line.slice(0, end)}=\r\n${line.slice(end)}`;
    });
