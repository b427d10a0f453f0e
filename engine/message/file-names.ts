import libmime from 'libmime';

/** What file systems accept, with room for the few characters a safe name may add. */
const MAX_BYTES = 200;
const LONGEST_EXTENSION = 20;

/** The client has names of its own for these, the same in every language. */
const NAMED_BY_THE_CLIENT = new Set(['text/calendar', 'image/png', 'image/jpg', 'image/jpeg']);

/**
 * The name to store for a file of a message. The client looks for the file under a name made from
 * this one, and would call any other nameless file something else in every language.
 */
export function storedFileName(sentName: string, contentType: string): string {
  const name = sentName.replace(/[\0-\x1f\x7f]+/g, ' ').trim();
  if (name) return shortened(name);
  if (NAMED_BY_THE_CLIENT.has(contentType)) return '';
  if (contentType === 'message/rfc822') return 'message.eml';
  return `attachment.${extensionOf(contentType)}`;
}

function extensionOf(contentType: string): string {
  const extension = libmime.detectExtension(contentType);
  // Reports of failed deliveries and the like: a person can read them.
  if (extension === 'bin' && /^(?:text|message)\//.test(contentType)) return 'txt';
  return extension;
}

function shortened(name: string): string {
  if (Buffer.byteLength(name) <= MAX_BYTES) return name;
  const dot = name.lastIndexOf('.');
  const ending = dot > 0 ? name.slice(dot) : '';
  const extension = Buffer.byteLength(ending) <= LONGEST_EXTENSION ? ending : '';
  const stem = Buffer.from(name.slice(0, name.length - extension.length));
  let end = MAX_BYTES - extension.length * 4;
  // Not inside a character: its other bytes begin with the bits 10.
  while ((stem[end] & 0xc0) === 0x80) end--;
  return stem.toString('utf8', 0, end) + extension;
}
