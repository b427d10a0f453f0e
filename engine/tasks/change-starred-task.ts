import { shownTogether } from '../folders/shown-apart';
import { changeFlag } from './change-flag';

/** Stars the newest message of a conversation, or takes the stars from all. */
export const changeStarredTask = changeFlag({
  name: 'starred',
  flag: '\\Flagged',
  whenFlagged: true,
  meantIn: (messages, starred) => (starred ? shownTogether(messages).slice(-1) : messages),
});
