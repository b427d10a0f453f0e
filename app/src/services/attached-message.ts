import PostalMime, { type Address, type Attachment, type Email } from 'postal-mime';
import { DOMUtils } from '../dom-utils';
import { File } from '../flux/models/file';
import { localized } from '../intl';
import { SanitizeTransformer } from './sanitize-transformer';

/** A file within that message. */
export interface EnclosedFile {
  readonly file: File;
  readonly content: () => Blob;
}

/** A message that came as a file. */
export interface AttachedMessage {
  readonly headers: readonly (readonly [name: string, text: string])[];
  /** Cleaned. What it would load from elsewhere is still named in it. */
  readonly html: string;
  /** Without the pictures that it shows. */
  readonly files: readonly EnclosedFile[];
}

export async function readAttachedMessage(bytes: ArrayBuffer): Promise<AttachedMessage> {
  const email = await PostalMime.parse(bytes, { attachmentEncoding: 'base64' });
  const { from, to = [], cc = [], date, subject = '' } = email;
  const headers = [
    [localized('From'), from ? addressText(from) : ''],
    [localized('To'), to.map(addressText).join(', ')],
    [localized('Cc'), cc.map(addressText).join(', ')],
    [localized('Date'), date ? dateText(date) : ''],
    [localized('Subject'), subject],
  ] as const;
  const html = await bodyOf(email);
  const files = email.attachments.filter(attachment => !html.includes(dataAddressOf(attachment)));
  return { headers: headers.filter(([, text]) => text), html, files: files.map(enclosedFile) };
}

function enclosedFile({ filename, mimeType, content }: Attachment): EnclosedFile {
  const bytes = () => Uint8Array.from(atob(content as string), sign => sign.charCodeAt(0));
  const size = Math.floor(((content as string).replace(/=+$/, '').length * 3) / 4);
  // Mail programs know a message by the end of its name.
  const name = filename || (mimeType === 'message/rfc822' ? 'message.eml' : null);
  return {
    file: new File({ filename: name, contentType: mimeType, size }),
    content: () => new Blob([bytes()]),
  };
}

const dataAddressOf = ({ mimeType, content }: Attachment) =>
  `data:${mimeType};base64,${content as string}`;

function addressText({ name, address, group }: Address): string {
  if (group) return `${name}: ${group.map(addressText).join(', ')}`;
  return name && address ? `${name} <${address}>` : name || address || '';
}

/** One that cannot be read stays as the sender wrote it. */
function dateText(text: string): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  const language = document.documentElement.lang || undefined;
  return date.toLocaleString(language, { dateStyle: 'full', timeStyle: 'short' });
}

async function bodyOf({ html, text = '', attachments }: Email): Promise<string> {
  if (!html) {
    return `<div style="white-space: pre-wrap">${DOMUtils.escapeHTMLCharacters(text)}</div>`;
  }
  const pictures = new Map(
    attachments
      .filter(({ mimeType }) => /^image\/(?:png|jpe?g|gif|webp|bmp)$/.test(mimeType))
      .map(attachment => [attachment.contentId?.replace(/^<|>$/g, ''), dataAddressOf(attachment)]),
  );
  const clean = await SanitizeTransformer.run(html);
  return clean.replace(/\bcid:([^\s"'()<>]+)/g, (address, id) => pictures.get(id) ?? address);
}
