import { Message } from '../flux/models/message';
import { DatabaseStore } from '../flux/stores/database-store';
import { keptStorage } from '../platform/kept-storage';
import { untilItSucceeds } from '../utils/until-it-succeeds';
import type { MailRule } from './mail-rule';
import { asksForHeaders } from './rule-headers';

/** What outlives the window: the program may end before the server has been asked again. */
const LEFT = 'MailRules-Left-To-Server';

/** By rule, and by message where that lay. */
type Notes = Record<string, Record<string, string | null>>;

export interface LeftMail {
  readonly all: readonly Message[];
  /** What still lies where it arrived. With the rest the person, or another rule, has dealt already. */
  readonly untouched: ReadonlySet<Message>;
}

/**
 * New mail that a mail server was believed to sort, by rule. Another computer may have replaced our rules there
 * right after the server was last asked.
 */
export const LeftToServer = {
  /**
   * @param messages those for which the rule holds
   * @param hasMoved they no longer lie where they arrived
   */
  note(rule: MailRule, messages: readonly Message[], { hasMoved = false } = {}): void {
    if (messages.length === 0) return;
    const folders = messages.map(({ id, folder }) => [id, (!hasMoved && folder?.id) || null]);
    const left = read();
    const key = keyOf(rule);
    write({ ...left, [key]: { ...left[key], ...Object.fromEntries(folders) } });
  },

  async take(rule: MailRule): Promise<LeftMail> {
    const left = Object.entries(read());
    const others = left.filter(([key]) => key !== rule.id && !key.startsWith(`${rule.id} `));
    const folders = Object.fromEntries(left)[keyOf(rule)] ?? {};
    const id = Object.keys(folders);
    const reading = () => DatabaseStore.findAll(Message, { id }).include(Message.attributes.body);
    const all = id.length > 0 ? await untilItSucceeds(reading) : [];
    if (others.length < left.length) write(Object.fromEntries(others));
    return { all, untouched: new Set(all.filter(({ id, folder }) => folder?.id === folders[id])) };
  },
};

/** What a rule has found in headers cannot be found again, and holds as long as the rule asks for the same. */
function keyOf(rule: MailRule): string {
  const { id, conditionMode, conditions } = rule;
  return asksForHeaders(rule) ? `${id} ${JSON.stringify([conditionMode, conditions])}` : id;
}

function read(): Notes {
  return JSON.parse(keptStorage.getItem(LEFT) ?? '{}');
}

function write(left: Notes): void {
  keptStorage.setItem(LEFT, JSON.stringify(left));
}
