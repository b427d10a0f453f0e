/*
 * Turns a run of messages into counts by day and hour, percentages, and a table of subjects. Each
 * message updates the running totals and the record of its conversation, which is found by thread
 * id. The percentages and the table are worked out from these only when the figures are asked for.
 * The first message seen of a conversation settles who began it and under which subject, which is
 * why the messages have to come oldest first.
 */
import type { Message } from 'quenby-exports';
import { daysBetween, type Timespan } from './timespans';
import { clicksOf, opensOf } from './tracking-results';

/** What the dashboard shows. Percentages are whole numbers. */
export interface Metrics {
  /**
   * One number for each day of the timespan; index 0 is the day of the start date.
   */
  readonly receivedByDay: readonly number[];
  readonly sentByDay: readonly number[];
  /** All messages by the hour. */
  readonly receivedTimeOfDay: readonly number[];
  readonly percentUsingTracking: number;
  readonly percentOpened: number;
  readonly percentLinkClicked: number;
  readonly percentReplied: number;
  readonly metricsBySubjectLine: readonly SubjectMetrics[];
}

/** Of the conversations that the person began with the same subject. */
export interface SubjectMetrics {
  readonly subject: string;
  readonly count: number;
  /**
   * Conversations with at least one opened message, not the number of times they were opened;
   * clicks and replies work the same way.
   */
  readonly opens: number;
  readonly clicks: number;
  readonly replies: number;
}

interface ThreadStatistics {
  /** Whether the person began it, as far as the timespan shows. */
  readonly outbound: boolean;
  readonly subject: string;
  /**
   * This flag and the three below start as false and are only ever set to true, so one tracked or
   * opened message marks the whole conversation.
   */
  tracked: boolean;
  hasReply: boolean;
  opened: boolean;
  clicked: boolean;
}

const HOURS = 24;
/**
 * The starting point for a subject that has no row yet.
 */
const NO_THREADS = { count: 0, opens: 0, clicks: 0, replies: 0 };

/** Counts messages that come in the order of their dates. */
export class MessageCounts {
  private readonly receivedByDay: number[];
  private readonly sentByDay: number[];
  private readonly receivedTimeOfDay = zeros(HOURS);
  private readonly threads = new Map<string, ThreadStatistics>();
  private sent = 0;
  private readonly openTracking = { enabled: 0, triggered: 0 };
  private readonly linkTracking = { enabled: 0, triggered: 0 };

  constructor(private readonly timespan: Pick<Timespan, 'startDate' | 'days'>) {
    this.receivedByDay = zeros(timespan.days);
    this.sentByDay = zeros(timespan.days);
  }

  /**
   * Hand in nothing from a day before the start date: the day serves as an index, and only the far
   * end is checked here.
   */
  add(message: Message): void {
    const { startDate, days } = this.timespan;
    const day = daysBetween(startDate, message.date);
    // With 3 days the indexes are 0 to 2. Leaving before the conversation is looked up keeps a
    // later message from creating one or from counting as a reply.
    if (day >= days) return;
    const thread = this.threadOf(message);
    if (message.isFromMe()) {
      this.sent += 1;
      this.sentByDay[day]! += 1;
    } else {
      this.receivedByDay[day]! += 1;
      // This is also set in conversations that others began, where it has no effect, because only
      // outbound ones are looked at later.
      thread.hasReply = true;
    }
    this.receivedTimeOfDay[message.date.getHours()]! += 1;

    const opens = opensOf(message);
    const clicks = clicksOf(message);
    // Compare with null, not for truth: 0 means tracked but not opened or clicked yet, and that
    // still counts as tracked.
    if (opens !== null || clicks !== null) thread.tracked = true;
    // The call does two things: it raises the totals and says whether to mark the conversation, so
    // it has to run once for each message.
    if (count(this.openTracking, opens)) thread.opened = true;
    if (count(this.linkTracking, clicks)) thread.clicked = true;
  }

  /**
   * The arrays in the result are the live ones, not copies, so a later add() would change them
   * too.
   */
  metrics(): Metrics {
    const { receivedByDay, sentByDay, receivedTimeOfDay, openTracking, linkTracking } = this;
    const outbound = [...this.threads.values()].filter(thread => thread.outbound);
    const replied = outbound.filter(({ hasReply }) => hasReply);
    // One message can carry both kinds of tracking, so a sum could count it twice. The larger
    // number is taken: 3 with open tracking and 2 with link tracking give 3.
    const tracked = Math.max(openTracking.enabled, linkTracking.enabled);
    return {
      receivedByDay,
      sentByDay,
      receivedTimeOfDay,
      percentUsingTracking: percentage(tracked, this.sent),
      percentOpened: percentage(openTracking.triggered, openTracking.enabled),
      percentLinkClicked: percentage(linkTracking.triggered, linkTracking.enabled),
      percentReplied: percentage(replied.length, outbound.length),
      metricsBySubjectLine: bySubject(outbound.filter(thread => thread.tracked)),
    };
  }

  private threadOf(message: Message): ThreadStatistics {
    // Later messages leave the beginner and the subject alone, so an answer titled "Re: Offer"
    // still belongs to "Offer".
    const known = this.threads.get(message.threadId);
    if (known) return known;
    const thread = {
      outbound: message.isFromMe(),
      subject: message.subject,
      tracked: false,
      hasReply: false,
      opened: false,
      clicked: false,
    };
    this.threads.set(message.threadId, thread);
    return thread;
  }
}

/** Before anything is counted. */
export const noMetrics = (days: number): Metrics =>
  new MessageCounts({ startDate: new Date(), days }).metrics();

/** In whole numbers, rounded up: 1 of 1,000 is not nothing. */
export function percentage(part: number, whole: number): number {
  // In this order, or 7 of 100 would be a little more than 7.
  return Math.ceil((100 * part) / (whole || 1));
}

const zeros = (length: number): number[] => Array.from({ length }, () => 0);

/** Says whether a reader did anything. */
function count(tracking: { enabled: number; triggered: number }, times: number | null): boolean {
  // Null raises nothing, 0 raises only enabled, and a message opened five times raises triggered
  // by one, not by five.
  if (times === null) return false;
  tracking.enabled += 1;
  if (times === 0) return false;
  tracking.triggered += 1;
  return true;
}

/** Only subjects that can be compared: those that were used more than once. */
function bySubject(threads: readonly ThreadStatistics[]): readonly SubjectMetrics[] {
  // Subjects are matched exactly, so "Offer" and "Re: Offer" would be two rows.
  const rows = new Map<string, SubjectMetrics>();
  for (const { subject, opened, clicked, hasReply } of threads) {
    const { count, opens, clicks, replies } = rows.get(subject) ?? NO_THREADS;
    rows.set(subject, {
      subject,
      count: count + 1,
      opens: opens + Number(opened),
      clicks: clicks + Number(clicked),
      replies: replies + Number(hasReply),
    });
  }
  // Sorted by the number of opened conversations, not by their share. Ties stay in the order in
  // which the subjects first appeared, since the map keeps that order and the sort is stable.
  return [...rows.values()]
    .filter(row => row.count > 1)
    .toSorted((one, other) => other.opens - one.opens);
}
