import { monthName, onTheWall } from './local-time';
import type { Letter } from './mime';
import type { Person } from './people';
import { Random } from './random';
import { say, type Words } from './phrases';
import { vocabulary } from './texts/vocabulary';

/** The person whose mailbox this is. */
export interface Owner extends Person {
  /** What this address is for: it decides who writes here, and about what. */
  readonly life: 'private' | 'work';
}

/** What a message is, for the decision where it lies and whether it was read. */
export type Kind =
  'talk' | 'sent' | 'newsletter' | 'receipt' | 'notice' | 'list' | 'junk' | 'draft';

export interface FiledLetter extends Letter {
  readonly kind: Kind;
  /** The owner has answered it. */
  readonly answered?: boolean;
  /** The project it is about, if any. */
  readonly project?: string;
}

/** Everything that belongs to one new conversation: its chance, its words, its time. */
export class Occasion {
  readonly words: Words = new Map();
  private readonly vocabulary;

  constructor(
    readonly owner: Owner,
    readonly random: Random,
    /** When its last message arrives. */
    readonly end: Date,
  ) {
    const month = (distance: number) => monthName(new Date(end.getTime() + distance * 30 * DAY));
    this.vocabulary = { ...vocabulary, month: [1, 2, 3, 4].map(month), lastMonth: [month(-1)] };
  }

  say(text: string): string {
    return say(text, this.random, this.words, this.vocabulary);
  }

  messageId({ email }: Pick<Person, 'email'>): string {
    return `${this.random.hex(20)}@${email.split('@')[1]}`;
  }
}

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

/** Few people write at night: what would fall between 10 pm and 7 am comes nine hours earlier. */
export function awake(date: Date): Date {
  const hour = onTheWall(date).getUTCHours();
  return hour < 7 || hour >= 22 ? new Date(date.getTime() - 9 * HOUR) : date;
}

/** The times of a conversation's messages, the last of them at `end`. */
export function answeringTimes(count: number, end: Date, random: Random): Date[] {
  const times = [end];
  while (times.length < count) {
    const hours = random.chance(0.6) ? 0.1 + random.next() * 4 : 5 + random.next() * 40;
    times.unshift(awake(new Date(times[0]!.getTime() - hours * HOUR)));
  }
  return times;
}
