import type { SignatureData } from 'quenby-exports';

/** Shows the place whose address follows. */
const MAP = 'https://maps.google.com/?q=';

interface Prefixes {
  readonly email?: string;
  readonly phone?: string;
  readonly website?: string;
  readonly address?: string;
}

/** What may stand before the lines, to say what they are. */
export const PrefixStyles = {
  None: {},
  Letter: { email: 'E: ', phone: 'P: ', website: 'W: ', address: 'A: ' },
  LetterWithSlash: { email: 'E // ', phone: 'P // ', website: 'W // ', address: 'A // ' },
} as const satisfies Record<string, Prefixes>;

type Lines = Readonly<Record<'email' | 'phone' | 'fax' | 'address' | 'website', React.ReactNode>>;

/**
 * How to reach the person; null for what they do not say. The functions here and in the templates
 * give plain elements, for a page and for a message alike: components would have no HTML of their own.
 */
export function contactLines(data: SignatureData, prefixes: Prefixes): Lines {
  const { email, phone, fax, address, websiteURL, tintColor } = data;
  const style = { color: tintColor || undefined };
  const link = (href: string, text: string, prefix?: string) => (
    <>
      {prefix}
      <a href={href} style={style}>
        {text}
      </a>
    </>
  );
  return {
    email: email ? link(`mailto:${email}`, email, prefixes.email) : null,
    phone: phone ? link(`tel:${phone}`, phone, prefixes.phone) : null,
    fax: fax ? (
      <>
        {link(`tel:${fax}`, fax)}
        {'\u00a0(Fax)'}
      </>
    ) : null,
    address: address
      ? link(`${MAP}${encodeURIComponent(address)}`, address, prefixes.address)
      : null,
    website: websiteURL ? link(websiteURL, websiteURL, prefixes.website) : null,
  };
}
