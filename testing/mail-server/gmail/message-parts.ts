/** What IMAP tells of a message besides its bytes. */

interface Part {
  readonly header: Buffer;
  readonly body: Buffer;
  readonly type: string;
  readonly subtype: string;
  readonly parameters: ReadonlyMap<string, string>;
  readonly parts: readonly Part[];
}

const ADDRESS =
  /(?:"((?:\\.|[^"\\])*)"|([^<>,"]*?))\s*<([^<>@]*)@([^<>]*)>|([^\s<>,"]+)@([^\s<>,"]+)/g;

/** A header field as it stands there, on one line. */
export function rawHeader(source: Buffer, name: string): string | undefined {
  const header = headerOf(source).toString('latin1');
  const field = new RegExp(`^${name}:((?:.*)(?:\\r?\\n[ \\t].*)*)`, 'im').exec(header)?.[1];
  return field?.replace(/\r?\n(?=[ \t])/g, '').trim();
}

/** The part of a message that a section names, such as "1.2", "HEADER" or "HEADER.FIELDS (SUBJECT)". */
export function sectionOf(source: Buffer, section: string): Buffer {
  const [, number = '', rest = ''] = /^([\d.]*?)\.?([A-Z].*)?$/i.exec(section)!;
  let part = read(source);
  for (const index of number.split('.').filter(Boolean).map(Number)) {
    const inner = part.type === 'message' ? part.parts[0]! : part;
    const next = inner.type === 'multipart' ? inner.parts[index - 1] : index === 1 && inner;
    if (!next) return Buffer.alloc(0);
    part = next;
  }
  const word = rest.toUpperCase();
  if (word === 'MIME') return part.header;
  if (!word) return number ? part.body : source;
  const message = number && part.type === 'message' ? part.parts[0]! : part;
  if (word === 'TEXT') return message.body;
  if (word === 'HEADER') return message.header;
  const names = new Set(word.replace(/^HEADER\.FIELDS \(|\)$/g, '').split(' '));
  const fields = message.header.toString('latin1').split(/\r?\n(?![ \t])/);
  const wanted = fields.filter(field => names.has(field.split(':')[0]!.toUpperCase()));
  return Buffer.from([...wanted, '', ''].join('\r\n').replace(/^\r\n/, ''), 'latin1');
}

export function envelopeOf(source: Buffer): string {
  const text = (name: string) => quoted(rawHeader(source, name));
  const people = (name: string) => {
    const found = [...(rawHeader(source, name) ?? '').matchAll(ADDRESS)].map(
      ([, named, plain, user, host, bareUser, bareHost]) =>
        `(${quoted((named ?? plain) || undefined)} NIL ${quoted(user ?? bareUser)} ${quoted(host ?? bareHost)})`,
    );
    return found.length > 0 ? `(${found.join('')})` : 'NIL';
  };
  const from = people('From');
  const others = ['To', 'Cc', 'Bcc'].map(people);
  const names = [text('In-Reply-To'), text('Message-ID')];
  return `(${[text('Date'), text('Subject'), from, from, from, ...others, ...names].join(' ')})`;
}

export const structureOf = (source: Buffer): string => describe(read(source));

function describe(part: Part): string {
  const { type, subtype, body, header, parts } = part;
  const parameters = listOf(part.parameters);
  if (type === 'multipart') {
    return `(${parts.map(describe).join('')} ${quoted(subtype)} ${parameters} NIL NIL NIL)`;
  }
  const field = (name: string) => rawHeader(header, name);
  const lines = String(body.toString('latin1').split('\n').length - 1);
  const [disposition, dispositionParameters] = valueOf(field('Content-Disposition') ?? '');
  const items = [
    ...[quoted(type), quoted(subtype), parameters],
    ...[quoted(field('Content-ID')), quoted(field('Content-Description'))],
    ...[quoted(field('Content-Transfer-Encoding') ?? '7bit'), String(body.length)],
    ...(type === 'text' ? [lines] : []),
    ...(type === 'message' ? [envelopeOf(body), describe(parts[0]!), lines] : []),
    ...['NIL', disposition ? `(${quoted(disposition)} ${listOf(dispositionParameters)})` : 'NIL'],
    ...['NIL', 'NIL'],
  ];
  return `(${items.join(' ')})`;
}

function read(source: Buffer): Part {
  const header = headerOf(source);
  const body = source.subarray(header.length);
  const [full, parameters] = valueOf(rawHeader(header, 'Content-Type') ?? 'text/plain');
  const [type = 'text', subtype = 'plain'] = full.toLowerCase().split('/');
  const boundary = parameters.get('boundary');
  const isMessage = type === 'message' && subtype === 'rfc822';
  const parts =
    type === 'multipart' && boundary
      ? split(body, boundary).map(read)
      : isMessage
        ? [read(body)]
        : [];
  return { header, body, type, subtype, parameters, parts };
}

/** With the empty line at its end. */
function headerOf(source: Buffer): Buffer {
  const end = /\r?\n\r?\n/.exec(source.toString('latin1'));
  return end ? source.subarray(0, end.index + end[0].length) : source;
}

function split(body: Buffer, boundary: string): Buffer[] {
  const pieces = `\r\n${body.toString('latin1')}`.split(`\r\n--${boundary}`);
  const inner = pieces.slice(1).filter(piece => !piece.startsWith('--'));
  return inner.map(piece => Buffer.from(piece.replace(/^[ \t]*\r\n/, ''), 'latin1'));
}

function valueOf(field: string): [value: string, parameters: Map<string, string>] {
  const [value = '', ...rest] = field.split(/;(?=(?:[^"]*"[^"]*")*[^"]*$)/);
  const parameters = rest.flatMap(one => {
    const [, name, plain] = /^\s*([^=\s]+)\s*=\s*(.*?)\s*$/.exec(one) ?? [];
    return name ? [[name.toLowerCase(), plain!.replace(/^"|"$/g, '')] as const] : [];
  });
  return [value.trim(), new Map(parameters)];
}

function listOf(parameters: ReadonlyMap<string, string>): string {
  if (parameters.size === 0) return 'NIL';
  return `(${[...parameters].flat().map(quoted).join(' ')})`;
}

function quoted(text: string | undefined): string {
  return text === undefined ? 'NIL' : `"${text.replace(/["\\]/g, '\\$&')}"`;
}
