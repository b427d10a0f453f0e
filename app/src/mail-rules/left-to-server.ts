import { Message } from '../flux/models/message';
import { DatabaseStore } from '../flux/stores/database-store';

/** What outlives the window: the program may end before the server has been asked again. */
const LEFT = 'MailRules-Left-To-Server';

/** By rule, and by message where that lay. */
type LeftMail = Record<string, Record<string, string | null>>;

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

  /** `untouched`: what still lies where it arrived. With the rest the person, or another rule, has dealt already. */
  async take(
    ruleId: string,
  ): Promise<{ readonly all: readonly Message[]; readonly untouched: ReadonlySet<Message> }> {
    const { [ruleId]: folders, ...others } = read();
    if (!folders) return { all: [], untouched: new Set() };
    write(others);
    const all = await DatabaseStore.findAll(Message, { id: Object.keys(folders) }).include(
      Message.attributes.body,
    );
    return { all, untouched: new Set(all.filter(({ id, folder }) => folder?.id === folders[id])) };
  },
};

function read(): LeftMail {
  return JSON.parse(localStorage.getItem(LEFT) ?? '{}');
}

function write(left: LeftMail): void {
  localStorage.setItem(LEFT, JSON.stringify(left));
}
