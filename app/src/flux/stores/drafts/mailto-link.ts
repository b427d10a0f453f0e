/** What a `mailto:` link asks for. Each text is as somebody would have typed it. */
export interface MailtoLink {
  readonly to?: string;
  readonly cc?: string;
  readonly bcc?: string;
  readonly subject?: string;
  readonly body?: string;
}

const LINK = /mailto:\/*([^?&]*)([\s\S]*)/i;
const FIELD = /[?&](subject|body|cc|to|from|bcc|attach)\s*=/gi;

/**
 * Reads a link as programs and pages write it, which is not always by the rules: text that is not
 * encoded stays as it is, also with a "&" in it.
 */
export function parseMailto(url: string): MailtoLink {
  const link = LINK.exec(decoded(url, decodeURI));
  if (!link) throw new Error(`${url} is not a valid mailto URL.`);
  const [, address = '', query = ''] = link;
  const fields: Record<string, string> = {
    to: address.includes('@') ? address : decoded(address, decodeURIComponent),
  };
  const beginnings = [...query.matchAll(FIELD)];
  beginnings.forEach(({ 0: beginning, 1: name, index }, number) => {
    const value = query.slice(index + beginning.length, beginnings[number + 1]?.index);
    const isPlain = /[?&]/.test(value);
    fields[name!.toLowerCase()] = isPlain ? value : decoded(value, decodeURIComponent);
  });
  // Nobody but the person decides who sends their mail, and which of their files go along.
  const { from: _, attach: _files, ...wanted } = fields;
  return wanted;
}

function decoded(text: string, decode: (text: string) => string): string {
  try {
    return decode(text);
  } catch {
    return text;
  }
}
