import { Message } from '../flux/models/message';
import { DatabaseStore } from '../flux/stores/database-store';

/**
 * New mail that a mail server was believed to sort, by rule. Another computer may have replaced our rules there
 * right after the server was last asked.
 */
export class LeftToServer {
  private readonly mail = new Map<string, Message[]>();

  note(ruleId: string, messages: readonly Message[]): void {
    if (messages.length === 0) return;
    this.mail.set(ruleId, [...(this.mail.get(ruleId) ?? []), ...messages]);
  }

  /** `untouched`: what still lies where it arrived. With the rest the person, or another rule, has dealt already. */
  async take(
    ruleId: string,
  ): Promise<{ readonly all: readonly Message[]; readonly untouched: ReadonlySet<Message> }> {
    const left = this.mail.get(ruleId) ?? [];
    this.mail.delete(ruleId);
    const folders = new Map(left.map(({ id, folder }) => [id, folder?.id]));
    if (left.length === 0) return { all: [], untouched: new Set() };
    const all = await DatabaseStore.findAll(Message, { id: [...folders.keys()] }).include(
      Message.attributes.body,
    );
    const isUntouched = ({ id, folder }: Message) => folder?.id === folders.get(id);
    return { all, untouched: new Set(all.filter(isUntouched)) };
  }
}
