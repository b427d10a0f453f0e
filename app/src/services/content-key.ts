/** A short name for a long text: the same text always has the same one. */
export async function contentKey(text: string): Promise<string> {
  return (await sha256(text)) ?? plainKey(text);
}

/** In hexadecimal digits. Browsers only offer it to pages that came over a safe connection. */
export async function sha256(text: string): Promise<string | null> {
  if (!globalThis.crypto?.subtle) return null;
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return [...new Uint8Array(bytes)].map(byte => byte.toString(16).padStart(2, '0')).join('');
}

/** Two different hashes and the length: good enough to tell requests of one window apart. */
export function plainKey(text: string): string {
  let fnv = 0x811c9dc5;
  let bernstein = 5381;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    fnv = Math.imul(fnv ^ unit, 0x01000193);
    bernstein = (Math.imul(bernstein, 33) + unit) | 0;
  }
  return [fnv, bernstein].map(hash => (hash >>> 0).toString(16)).join('-') + `-${text.length}`;
}
