import { Matcher, type Message } from 'quenby-exports';

/** What another program has thrown away keeps its mark as a draft there. */
export class NotInTrashMatcher extends Matcher {
  constructor() {
    super(null, null, undefined);
  }

  override evaluate(model: object): boolean {
    return (model as Message).folder?.role !== 'trash';
  }

  override whereSQL(): string {
    return "`Message`.`data` ->> '$.folder.role' IS NOT 'trash'";
  }
}
