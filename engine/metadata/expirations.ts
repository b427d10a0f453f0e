import { NOT_SCHEDULED, SEND_LATER } from '../../app/src/flux/models/send-schedule';
import type { Engine } from '../engine';
import type { MessageJSON, MetadataJSON, ThreadJSON } from '../model-json';
import { SHARED_PACKAGES, type Expiration, type MetadataOwner } from './stored-metadata';

/** The packages that act on these load later than the engine starts; nobody would hear it earlier. */
const AFTER_START = 15_000;
/** Packages compare with the wall clock, and some want the moment to lie strictly in the past. */
const AFTER_MOMENT = 100;
/** Timers stand still while the computer sleeps, and very long ones ring at once. */
const LONGEST_TIMER = 20_000;
/** A moment that is set that near is the end of a wait, not a time of day. */
const LONGEST_WAIT = 60_000;
/** Timers that are later than this have stood still. */
const SHORTEST_SLEEP = 10_000;
/** Without a server nobody can tell what has become of the mail, and the person has to hear of it. */
const LONGEST_WAIT_FOR_NEWS = 10 * 60_000;
/** Whoever has claimed a moment has acted on it by then, or will not. */
const LONGEST_CLAIM = 10 * 60_000;
/** In seconds: the device on which mail was put off may lack a line to the mail server for long. */
const LONGEST_WAY_TO_SLEEP = 7 * 86_400;

/**
 * Tells the client when a moment has passed that a package has set on a message or conversation.
 * Early is never heard again, and twice sends a scheduled message twice. A value that still stands
 * at the next start was not acted on, and is told again then.
 */
export class Expirations {
  private readonly told = new Map<string, number>();
  /** The last reason that the log has for a moment. */
  private readonly reasons = new Map<string, string>();
  /** On which another device acts, and until when that is to be believed. */
  private readonly left = new Map<
    string,
    { readonly expiration: number; readonly until: number }
  >();
  private hasEnded = false;
  private startedAt = Infinity;
  /** By a clock that nobody can set: otherwise nothing would be heard until the other has caught up. */
  private heardFrom = Infinity;
  private timer: NodeJS.Timeout | undefined;
  private lastLook = Infinity;
  /** What has happened to the mail before this may not be known yet, by the clock that nobody can set. */
  private awakeSince = 0;
  /** Until then some moments wait for news; none when nothing of the sort is to be waited for. */
  private latestNews: number | undefined;

  /** @param mailReadAt when the last look at all folders began that has come to its end */
  constructor(
    private readonly engine: Pick<Engine, 'metadata' | 'store' | 'log'> & {
      readonly server: Pick<Engine['server'], 'isUp'>;
    },
    private readonly mailReadAt: () => number,
    /** Finds out which moments are for this computer to act on. None where no other device knows of them. */
    private readonly claim?: (moments: readonly Expiration[]) => Promise<readonly Expiration[]>,
  ) {}

  start(): void {
    this.startedAt = Date.now();
    this.waitForNews();
    this.heardFrom = performance.now() + AFTER_START;
    // Not at once: the change that sets the moment is not committed yet.
    this.engine.metadata.onExpiration = () => this.checkIn(0);
    this.checkIn(0);
  }

  end(): void {
    this.hasEnded = true;
    clearTimeout(this.timer);
    this.engine.metadata.onExpiration = () => undefined;
  }

  /** The computer has slept, or is online again: the clock may have jumped, and mail may have come. */
  wake(): void {
    this.waitForNews();
    this.check();
  }

  private check(): void {
    const { metadata } = this.engine;
    // Whatever goes wrong now, there is another look.
    this.checkIn(LONGEST_TIMER);
    const now = Date.now();
    // This timer may ring before anybody has noticed that the computer slept.
    const hasSlept = now - this.lastLook > LONGEST_TIMER + SHORTEST_SLEEP;
    if (hasSlept || !this.engine.server.isUp) this.waitForNews();
    this.lastLook = now;
    const knowsMail = this.knowsMail();
    const passed = Math.floor((now - AFTER_MOMENT) / 1000);
    const untilHeard = this.heardFrom - performance.now();
    const isHeard = untilHeard <= 0;
    metadata.restartWaits(now, LONGEST_WAIT);
    const due: (MessageJSON | ThreadJSON)[] = [];
    const shared: Expiration[] = [];
    for (const expiration of metadata.passed(passed)) {
      // Whoever sets a moment while this engine runs is there to hear of it, if not on another device.
      const isOld = expiration.changedAt < this.startedAt || expiration.decidedAt;
      if (!isHeard && isOld) continue;
      const key = keyOf(expiration);
      if (this.told.get(key) === expiration.expiration || this.isLeft(expiration)) continue;
      const object = this.objectWith(expiration);
      // Not read from the server yet: a later look may find it.
      if (!object) {
        this.explain(expiration, 'its message is not known yet');
        continue;
      }
      if (isInTrash(object) && expiration.pluginId === SEND_LATER) {
        this.explain(expiration, 'its draft is in the trash');
        this.endSchedule(object);
        continue;
      }
      // Also when something else is due there: the client would see both.
      if (!knowsMail && object.metadata.some(item => needsNews(item, passed))) {
        this.explain(expiration, 'what has come meanwhile is read first');
        continue;
      }
      if (isOnWayToSleep(expiration, object, passed)) continue;
      this.told.set(key, expiration.expiration);
      if (this.claim && expiration.decidedAt) shared.push(expiration);
      else due.push(object);
    }
    this.tell(due);
    if (shared.length > 0) void this.tellClaimed(shared);

    const next = (metadata.next(passed) ?? Infinity) * 1000 + AFTER_MOMENT;
    this.checkIn(Math.min(next - now, isHeard ? Infinity : untilHeard, LONGEST_TIMER));
  }

  /** Taken out of the trash later, the draft would leave at once. */
  private endSchedule({ id, metadata: items }: MessageJSON): void {
    const { metadata, store } = this.engine;
    const { pluginId, v } = items.find(item => item.pluginId === SEND_LATER)!;
    const over = { pluginId, v: v + 1, value: { ...NOT_SCHEDULED } };
    metadata.save({ class: 'Message', owner: id }, over);
    store.change('now', change => {
      const message = change.message(id);
      if (message) change.saveMessage({ ...message, metadata: metadata.ofMessage(id) });
    });
  }

  private tell(objects: readonly (MessageJSON | ThreadJSON)[]): void {
    for (const modelClass of ['Message', 'Thread'] as const) {
      const own = objects.filter(({ __cls }) => __cls === modelClass);
      const once = new Map(own.map(object => [object.id, object]));
      if (once.size > 0) this.engine.store.tellExpired(modelClass, [...once.values()]);
    }
  }

  private async tellClaimed(moments: readonly Expiration[]): Promise<void> {
    const ours = await this.claim!(moments);
    if (this.hasEnded) return;
    for (const moment of moments.filter(moment => !ours.includes(moment))) {
      const { expiration } = moment;
      this.explain(moment, 'another device acts on it');
      this.left.set(keyOf(moment), { expiration, until: performance.now() + LONGEST_CLAIM });
      this.told.delete(keyOf(moment));
    }
    // Another device may have decided anew meanwhile.
    this.tell(ours.flatMap(moment => this.objectWith(moment) ?? []));
  }

  /** Says in the log why a moment has passed and nothing happens. Each look would say it again. */
  private explain(moment: Expiration, reason: string): void {
    const key = keyOf(moment);
    const known = `${moment.expiration} ${reason}`;
    if (this.reasons.get(key) === known) return;
    this.reasons.set(key, known);
    this.engine.log.write(`The moment of ${key} has passed, but ${reason}`);
  }

  private isLeft(moment: Expiration): boolean {
    const left = this.left.get(keyOf(moment));
    return left?.expiration === moment.expiration && performance.now() < left.until;
  }

  private waitForNews(): void {
    this.awakeSince = performance.now();
    this.latestNews ??= this.awakeSince + LONGEST_WAIT_FOR_NEWS;
  }

  private knowsMail(): boolean {
    if (this.latestNews === undefined) return true;
    const isRead = this.mailReadAt() >= this.awakeSince;
    if (!isRead && performance.now() < this.latestNews) return false;
    this.latestNews = undefined;
    return true;
  }

  private checkIn(wait: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.check(), wait);
  }

  private objectWith(expiration: Expiration): MessageJSON | ThreadJSON | undefined {
    const has = (object?: MessageJSON | ThreadJSON) =>
      object?.metadata.some(item => isSame(item, expiration)) ? object : undefined;
    const object = this.objectOf(expiration);
    if (!object || has(object)) return object;
    // After a power cut the database can be older than the state file.
    this.engine.store.change('now', change => {
      if (object.__cls === 'Thread') change.sumThread(object.id);
      else change.saveMessage({ ...object, metadata: change.metadata.ofMessage(object.id) });
    });
    return has(this.objectOf(expiration));
  }

  private objectOf({ class: className, owner }: MetadataOwner) {
    const { store } = this.engine;
    if (className === 'Message') return store.message(owner);
    const threadId = store.threadKnowing(owner);
    return threadId === undefined ? undefined : store.thread(threadId);
  }
}

function isInTrash(object: MessageJSON | ThreadJSON): object is MessageJSON {
  return object.__cls === 'Message' && object.folder.role === 'trash';
}

function keyOf({ class: className, owner, pluginId }: Expiration): string {
  return `${className} ${owner} ${pluginId}`;
}

function isSame(item: MetadataJSON, { pluginId, expiration }: Expiration): boolean {
  return item.pluginId === pluginId && Number(item.value?.['expiration']) === expiration;
}

/**
 * The client ends the time of mail that does not sleep. Moved to the others only afterwards, by the device on which
 * it was put off, it would never wake.
 */
function isOnWayToSleep(
  { pluginId, expiration }: Expiration,
  object: MessageJSON | ThreadJSON,
  passed: number,
): boolean {
  if (pluginId !== 'thread-snooze' || object.__cls !== 'Thread') return false;
  const sleeps = object.folders.some(({ role }) => role === 'snoozed');
  return !sleeps && passed - expiration < LONGEST_WAY_TO_SLEEP;
}

/** An answer may have come, or another device may have taken the mail away. */
function needsNews({ pluginId, value }: MetadataJSON, passed: number): boolean {
  const due = Number(value?.['expiration']);
  return SHARED_PACKAGES.includes(pluginId) && due > 0 && due <= passed;
}
