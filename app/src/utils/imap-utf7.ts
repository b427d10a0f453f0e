/**
 * Folder names as mail servers write them (RFC 3501, section 5.1.3): printable ASCII stands for
 * itself, everything else is UTF-16 in a variant of base64 between "&" and "-".
 */
const OUTSIDE_PRINTABLE_ASCII = /[^\x20-\x7e]+/g;
const ENCODED_RUN = /&([^-]*)-/g;

/** The server's form of a folder name. */
function encode(text: string): string {
  return text
    .replaceAll('&', '&-')
    .replace(OUTSIDE_PRINTABLE_ASCII, run => `&${modifiedBase64(run)}-`);
}

/** The name to show. Malformed text gives whatever its characters say; this never fails. */
function decode(text: string): string {
  return text.replace(ENCODED_RUN, (_whole, run: string) => (run ? textOfBase64(run) : '&'));
}

function modifiedBase64(text: string): string {
  let bytes = '';
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    bytes += String.fromCharCode(unit >> 8, unit & 0xff);
  }
  return btoa(bytes).replaceAll('/', ',').replace(/=+$/, '');
}

function textOfBase64(run: string): string {
  const bytes = bytesOfBase64(run.replaceAll(',', '/'));
  let text = '';
  for (let i = 0; i + 1 < bytes.length; i += 2) {
    text += String.fromCharCode((bytes.charCodeAt(i) << 8) | bytes.charCodeAt(i + 1));
  }
  return text;
}

function bytesOfBase64(base64: string): string {
  // A strict decoder would throw on what a careless server sent, and take the folder list with it.
  const digits = base64.replace(/[^A-Za-z0-9+/]/g, '');
  return atob(digits.length % 4 === 1 ? digits.slice(0, -1) : digits);
}

export const imapUtf7 = { encode, decode };
