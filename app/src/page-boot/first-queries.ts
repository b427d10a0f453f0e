import type {} from '../flux/stores/database/first-answers';
import { askHost } from '../platform/host-requests';

/**
 * Asks while the client's code is on its way. The answers are there when it begins, and the first thing
 * that the person sees of the window is their mail.
 */
export function askFirstQueries(texts: readonly string[]): void {
  const answers = texts.map(sql => [sql, askHost('database:query', sql)] as const);
  for (const [, answer] of answers) answer.catch(() => {}); // whoever wants to know asks again
  window.quenbyFirstAnswers = new Map(answers);
}
