/*
 * Completes what a person has typed into the fields of a signature, so that templates can link to
 * it. `LINKS` holds one function for each such field, applied only where there is a value, and the
 * results are laid over a copy of the data. The photo is treated apart, because it may need the
 * email address as well.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { AVATAR_SERVICE, type SignatureData } from 'quenby-exports';

type Resolve = (value: string) => string;

const withScheme: Resolve = value => (value.includes(':') ? value : `http://${value}`);

/** People give an address or only the name that they have there. */
const pageAt =
  (domain: string, path: (handle: string) => string): Resolve =>
  value =>
    value.includes(domain) ? value : `https://${path(value)}`;

const LINKS: Partial<Record<keyof SignatureData, Resolve>> = {
  websiteURL: withScheme,
  facebookURL: withScheme,
  youtubeURL: withScheme,
  linkedinURL: pageAt('linkedin.com', handle => `www.linkedin.com/in/${handle}`),
  mediumURL: pageAt('medium.com', handle => `medium.com/@${handle.replace(/^@/, '')}`),
  githubURL: pageAt('github.com', handle => `github.com/${handle}`),
  instagramURL: pageAt('instagram.com', handle => `www.instagram.com/${handle}`),
  twitterHandle: value => value.slice(value.lastIndexOf('/') + 1).replace(/^@/, ''),
};

/** The same with complete addresses in place of what people type. */
export function ResolveSignatureData(data: SignatureData): SignatureData {
  const links = Object.entries(LINKS).flatMap(([key, resolve]) => {
    const value = data[key as keyof SignatureData];
    return value ? [[key, resolve(value)]] : [];
  });
  // Later spreads win over the typed values. An empty or missing `photoURL` spreads nothing, so no
  // key is added for it.
  return { ...data, ...Object.fromEntries(links), ...(data.photoURL && { photoURL: photo(data) }) };
}

function photo({ photoURL, email = '' }: SignatureData): string | undefined {
  if (photoURL === 'company' || photoURL === 'custom') return '';
  if (photoURL !== 'gravatar') return photoURL;
  const digest = bytesToHex(sha256(utf8ToBytes(email.trim().toLowerCase())));
  // `widthAndHeightForPhotoURL` reads `msw` and `msh` back as the picture's size, here 160 by 160.
  return `${AVATAR_SERVICE}/avatar/${digest}/?s=160&msw=160&msh=160`;
}
