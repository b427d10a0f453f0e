/** What developers can see of the database's work, on channels that are silent until switched on. */
import type {} from '../../../global/app-env';
import { LogChannel } from '../../../utils/log-channel';

const SLOW_MS = 100;
const DEFAULT_TRIM_SIZE = 256;
/** A plan that names one of these is as good as it gets. */
const EXPECTED_TO_BE_SLOW = ['ThreadCounts', 'ThreadSearch', 'ContactSearch', 'COVERING INDEX'];

const all = new LogChannel('app:RxDB:all');
const slow = new LogChannel('app:RxDB:slow');

export interface QueryTimes {
  /** From the question to the answer. */
  readonly milliseconds: number;
  /** The statement alone. */
  readonly inStatement: number;
  /** How SQLite went about it, when that took long. */
  readonly plan?: string;
}

export function logLocalQuery(sql: string, { milliseconds, inStatement, plan }: QueryTimes): void {
  all.log(`(${whole(inStatement)}ms) ${trimmed(sql)}`);
  if (inStatement > SLOW_MS) {
    const explained = AppEnv.inDevMode() && plan !== undefined ? `${plan} for ${sql}` : sql;
    if (explained === sql || !EXPECTED_TO_BE_SLOW.some(sign => explained.includes(sign))) {
      logSlow(
        `DatabaseStore: query took more than 100ms - ${whole(inStatement)}msec: ${explained}`,
      );
    }
  }
  if (milliseconds > SLOW_MS) {
    const time = `${whole(milliseconds)}msec`;
    logSlow(`DatabaseStore._executeLocally took more than 100ms - ${time}: ${sql}`);
  }
}

export function logBackgroundQuery(sql: string, { milliseconds, inStatement }: QueryTimes): void {
  all.log(`🔶 (${whole(milliseconds)}ms) Background: ${trimmed(sql)}`);
  if (milliseconds > SLOW_MS) {
    const time = `${whole(milliseconds)}msec (${whole(inStatement)}msec in background)`;
    logSlow(`_executeInBackground took more than 100ms - ${time}: ${sql}`);
  }
}

const whole = Math.round;

/** The beginning and the end: enough to recognise a statement, and the console stays readable. */
function trimmed(text: string): string {
  const size = Number((globalThis as { TRIM_SIZE?: unknown }).TRIM_SIZE) || DEFAULT_TRIM_SIZE;
  if (text.length < size) return text;
  const half = Math.floor(size / 2);
  return `${text.slice(0, half)}…${text.slice(-half)}`;
}

const KEYWORDS =
  'SELECT|INSERT INTO|VALUES|WHERE|FROM|JOIN|ORDER BY|DESC|ASC|INNER|OUTER|LIMIT|OFFSET|IN';
const COLOURED_PARTS = new RegExp(`\`[^\`]*\`|SCAN TABLE|\\b(?:${KEYWORDS})\\b`, 'g');

function logSlow(text: string): void {
  if (!slow.isOn) return;
  const isDark = matchMedia('(prefers-color-scheme: dark)').matches;
  const primary = `color: ${isDark ? 'white' : 'black'}`;
  const styles = [primary];
  const styled = text.replaceAll('%', '%%').replace(COLOURED_PARTS, part => {
    styles.push(styleOf(part, isDark), primary);
    return `%c${part}%c`;
  });
  slow.log(`%c${styled}`, ...styles);
}

function styleOf(part: string, isDark: boolean): string {
  if (part.startsWith('`')) return `color: ${isDark ? 'pink' : 'purple'}`;
  return part === 'SCAN TABLE' ? 'color: red; background: #ffdddd' : 'color: green';
}
