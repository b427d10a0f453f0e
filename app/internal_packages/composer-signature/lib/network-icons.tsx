/*
 * Turns the social network fields of a signature into a row of links for the templates. Each
 * requested name is looked up in a table that says which field holds the value and which picture
 * stands for it. The links keep the order of the names, and a field without a value gives `null`,
 * which React leaves out.
 */
import { SIGNATURE_ICONS, type SignatureData } from 'quenby-exports';

interface Network {
  readonly key: keyof SignatureData;
  readonly icon: string;
  readonly alt: string;
  readonly title: string;
  /**
   * For fields that hold less than an address. Without it `String` is used, which returns the
   * value unchanged.
   */
  readonly addressOf?: (value: string) => string;
}

const NETWORKS = {
  facebook: { key: 'facebookURL', icon: 'fb.gif', alt: 'Facebook', title: 'Facebook' },
  linkedin: { key: 'linkedinURL', icon: 'linkedin.gif', alt: 'LinkedIn', title: 'LinkedIn' },
  medium: { key: 'mediumURL', icon: 'medium.gif', alt: 'Medium', title: 'Medium' },
  github: { key: 'githubURL', icon: 'github.gif', alt: 'Github', title: 'GitHub' },
  youtube: { key: 'youtubeURL', icon: 'youtube.gif', alt: 'YouTube', title: 'YouTube' },
  twitter: {
    key: 'twitterHandle',
    icon: 'twitter.gif',
    alt: 'Twitter',
    title: 'Twitter',
    // Expects the handle without its `@`, which `ResolveSignatureData` has taken off before a
    // template is drawn.
    addressOf: handle => `https://twitter.com/${handle}`,
  },
  instagram: {
    key: 'instagramURL',
    icon: 'instagram.gif',
    alt: 'Instagram',
    title: 'Instagram',
  },
} as const satisfies Record<string, Network>;

export type NetworkName = keyof typeof NETWORKS;

/** Links to the pages that the person has there, each with a small picture if recipients can get it. */
export function networkIcons(
  data: SignatureData,
  names: readonly NetworkName[],
  titles: Partial<Record<NetworkName, string>> = {},
) {
  return names.map(name => {
    // The annotation widens the entry: the literal types of most networks have no `addressOf` that
    // could be taken out.
    const { key, icon, alt, title, addressOf = String }: Network = NETWORKS[name];
    const value = data[key];
    return value ? (
      <a
        key={name}
        href={addressOf(value)}
        title={titles[name] ?? title}
        style={{ marginRight: '8px' }}
      >
        {SIGNATURE_ICONS ? (
          <img src={`${SIGNATURE_ICONS}${icon}`} alt={alt} style={{ border: '0' }} />
        ) : (
          alt
        )}
      </a>
    ) : null;
  });
}
