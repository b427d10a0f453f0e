import { emailIsEquivalent } from '../flux/models/utils/email-addresses';

const FIELD = /^([^\s:]+)[ \t]*:.*(?:\r?\n[ \t].*)*\r?\n/gim;
const SHOWN_PEOPLE = /^(?:From|To|Cc|Reply-To)$/i;
/** In which mail servers note for whom a message came to them. */
const DELIVERY =
  /^(?:Delivered-To|Envelope-To|Apparently-To|X-(?:Original|Delivered|Envelope|Forwarded|RCPT)-To|X-Forwarded-For)$/i;

/**
 * A message as it came, for somebody else. One's own copy of what one has sent says who got it in secret, and mail to an
 * alias says which address is behind that. All else stays, and so does what is signed: it may be to prove a fraud.
 */
export function messageForOthers(
  source: Uint8Array,
  ownAddresses: readonly string[],
): Uint8Array<ArrayBuffer> {
  const end = endOfHeaders(source);
  // Each character is a byte.
  const headers = Array.from(source.subarray(0, end), byte => String.fromCharCode(byte)).join('');
  const kept = withoutHiddenPeople(headers, ownAddresses);
  const message = new Uint8Array(kept.length + source.length - end);
  message.set(Uint8Array.from(kept, character => character.charCodeAt(0)));
  message.set(source.subarray(end), kept.length);
  return message;
}

function withoutHiddenPeople(headers: string, ownAddresses: readonly string[]): string {
  const textOf = (names: RegExp) => {
    const fields = [...headers.matchAll(FIELD)].filter(([, name]) => names.test(name!));
    return fields.map(([field]) => field.toLowerCase()).join(';');
  };
  const shown = addressesIn(textOf(SHOWN_PEOPLE));
  const signed = [...textOf(/-Signature$/i).matchAll(/[;\s]h=([^;]*)/g)].flatMap(([, names]) =>
    names!.replace(/\s/g, '').split(':'),
  );
  const isHidden = (address: string) =>
    ownAddresses.some(own => emailIsEquivalent(own, address)) &&
    !shown.includes(address.toLowerCase());
  return headers.replace(FIELD, (field, name: string) => {
    if (/^Bcc$/i.test(name)) return '';
    if (signed.includes(name.toLowerCase())) return field;
    if (/^Received$/i.test(name)) {
      return field.replace(/(?<!\s)\s+for\s+<?([^\s<>;]+)>?/gi, (part, address: string) =>
        isHidden(address) ? '' : part,
      );
    }
    return DELIVERY.test(name) && addressesIn(field).some(isHidden) ? '' : field;
  });
}

/** Not by a pattern, which would take ages with a header that was made for that. */
const addressesIn = (text: string) => text.split(/[\s<>,;:]/).filter(word => word.includes('@'));

/** Behind the last line before the empty one. */
function endOfHeaders(source: Uint8Array): number {
  for (let index = source.indexOf(10); index !== -1; index = source.indexOf(10, index + 1)) {
    const next = source[index + 1] === 13 ? source[index + 2] : source[index + 1];
    if (next === 10) return index + 1;
  }
  return source.length;
}
