import { GMAIL_CONTAINERS, isFormerDraft, Matcher, type Message } from 'quenby-exports';

/** What another program has thrown away, replaced or sent keeps its mark as a draft. */
export class StillDraftsMatcher extends Matcher {
  constructor() {
    super(null, null, undefined);
  }

  override evaluate(model: object): boolean {
    const message = model as Message;
    return message.folder?.role !== 'trash' && !isFormerDraft(message);
  }

  override whereSQL(): string {
    const [role, path] = ['role', 'path'].map(key => `\`Message\`.\`data\` ->> '$.folder.${key}'`);
    const isOfGmail = GMAIL_CONTAINERS.map(name => `${path} LIKE '${name}/%'`).join(' OR ');
    return `(${role} IS NOT 'trash' AND NOT (${role} IS 'all' AND (${isOfGmail})))`;
  }
}
