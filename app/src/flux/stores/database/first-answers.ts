import { filesBridge } from '../../../platform/files-bridge';
import type { QueryAnswer } from '../../../platform/host-requests';
import { isEqual } from '../../models/utils/equality';

declare global {
  interface Window {
    /** By the text of the query: what the client will want to know first. */
    quenbyFirstAnswers?: ReadonlyMap<string, Promise<QueryAnswer>>;
  }
}

/** Up to the conversations in the inbox and their messages. */
const FIRST_QUERIES = 8;

/**
 * The main window asks the database the same at every start. What it asks first is written down, and at
 * the next start the answers come before the questions.
 */
export class FirstAnswers {
  private readonly asked: string[] = [];
  private answers: ReadonlyMap<string, Promise<QueryAnswer>>;

  /** @param atStart by the text of the query, as the page has asked for them */
  constructor(private readonly atStart: ReadonlyMap<string, Promise<QueryAnswer>>) {
    this.answers = atStart;
  }

  /** Nothing when the database has to be asked after all. */
  take(sql: string): Promise<QueryAnswer> | undefined {
    if (this.asked.length === FIRST_QUERIES) return undefined;
    this.asked.push(sql);
    const answer = this.answers.get(sql);
    if (this.asked.length === FIRST_QUERIES) {
      this.forget();
      this.writeDown();
    }
    return answer;
  }

  /** For when something has changed since. */
  forget(): void {
    this.answers = new Map();
  }

  private writeDown() {
    if (isEqual(this.asked, [...this.atStart.keys()])) return;
    const path = `${AppEnv.getConfigDirPath()}/first-queries.json`;
    // Without it, the next start only takes a little longer.
    filesBridge.replace(path, JSON.stringify(this.asked)).catch(console.warn);
  }
}
