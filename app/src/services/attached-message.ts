import PostalMime, { type Address, type Email } from 'postal-mime';
import { DOMUtils } from '../dom-utils';
import { localized } from '../intl';
import { SanitizeTransformer } from './sanitize-transformer';

/** A message that came as a file. */
export interface AttachedMessage {
  readonly headers: readonly (readonly [name: string, text: string])[];
  /** Cleaned. What it would load from elsewhere is still named in it. */
  readonly html: string;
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
  return { headers: headers.filter(([, text]) => text), html: await bodyOf(email) };
}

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
      .map(({ contentId, mimeType, content }) => [
        contentId?.replace(/^<|>$/g, ''),
        `data:${mimeType};base64,${content as string}`,
      ]),
  );
  const clean = await SanitizeTransformer.run(html);
  return clean.replace(/\bcid:([^\s"'()<>]+)/g, (address, id) => pictures.get(id) ?? address);
}
