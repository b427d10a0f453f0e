export interface AvatarDescription {
  readonly initials: string;
  /** In degrees. */
  readonly hue: number;
}

/** Far enough apart to tell people by them. */
export const AVATAR_HUES = [210, 262, 291, 340, 6, 24, 160, 190, 96] as const;

/** The same person always looks the same, whatever name their mail bears. */
export function avatarFor(
  nameOrEmail: string | null | undefined,
  email: string | null | undefined,
): AvatarDescription {
  const source = (nameOrEmail || email || '?').trim();
  const words = source.split(/\s+/);
  // Taken out of the text like this, an emoji stays whole.
  const [first = ''] = source;
  const [last = ''] = words.length > 1 ? words.at(-1)! : '';
  return {
    initials: (first + last).toUpperCase(),
    hue: AVATAR_HUES[Math.abs(hashOf((email || source).toLowerCase())) % AVATAR_HUES.length]!,
  };
}

function hashOf(text: string): number {
  let hash = 0;
  for (let i = 0; i < text.length; i++) hash = (hash * 31 + text.charCodeAt(i)) | 0;
  return hash;
}
