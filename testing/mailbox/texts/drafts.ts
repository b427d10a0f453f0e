import type { Owner } from '../letters';

/** What the owner has begun to write. */
export const drafts: Readonly<
  Record<Owner['life'], readonly (readonly [subject: string, text: string])[]>
> = {
  private: [
    [
      'Summer plans',
      `Dear Maya,

I've been thinking about what you said on the bridge. What if we really`,
    ],
    ['To the editor', `Dear editors,\n\nyour article on courgettes left out the most important`],
  ],
  work: [
    [
      'Riverside Park: a few thoughts on the pond',
      `Dear Margaret,

before we meet, three thoughts on the pond:

1. It should be allowed to dry out in August.
2.`,
    ],
  ],
};
