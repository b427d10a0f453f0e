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

  /** Only what still lies where it arrived: with the rest the person has dealt already. */
  async take(ruleId: string): Promise<readonly Message[]> {
    const left = this.mail.get(ruleId) ?? [];
    this.mail.delete(ruleId);
    if (left.length === 0) return [];
    const folders = new Map(left.map(({ id, folder }) => [id, folder?.id]));
    const present = await DatabaseStore.findAll(Message, { id: [...folders.keys()] });
    return present.filter(({ id, folder }) => folder?.id === folders.get(id));
  }
}
