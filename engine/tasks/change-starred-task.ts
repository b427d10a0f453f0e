import { shownTogether } from '../folders/shown-apart';
import type { MessageJSON } from '../model-json';
import { changeFlag } from './change-flag';

/** Stars the newest message of a conversation, or takes the stars from all. */
export const changeStarredTask = changeFlag({
  name: 'starred',
  flag: '\\Flagged',
  whenFlagged: true,
  meantIn: (messages, starred) => (starred ? newest(shownTogether(messages)) : messages),
});

/** Whoever throws a draft away does not mean the star. */
function newest(messages: readonly MessageJSON[]): readonly MessageJSON[] {
  const mail = messages.filter(({ draft }) => !draft);
  return (mail.length > 0 ? mail : messages).slice(-1);
}
