import { Message } from '../flux/models/message';
import { DatabaseStore } from '../flux/stores/database-store';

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
  /** @param hasMoved it no longer lies where it arrived */
  note(ruleId: string, messages: readonly Message[], { hasMoved = false } = {}): void {
    if (messages.length === 0) return;
    const folders = messages.map(({ id, folder }) => [id, (!hasMoved && folder?.id) || null]);
    const left = read();
    write({ ...left, [ruleId]: { ...left[ruleId], ...Object.fromEntries(folders) } });
  },

  async take(ruleId: string): Promise<LeftMail> {
    const { [ruleId]: folders, ...others } = read();
    if (!folders) return { all: [], untouched: new Set() };
    write(others);
    const all = await DatabaseStore.findAll(Message, { id: Object.keys(folders) }).include(
      Message.attributes.body,
    );
    return { all, untouched: new Set(all.filter(({ id, folder }) => folder?.id === folders[id])) };
  },
};

function read(): Notes {
  return JSON.parse(localStorage.getItem(LEFT) ?? '{}');
}

function write(left: Notes): void {
  localStorage.setItem(LEFT, JSON.stringify(left));
}
