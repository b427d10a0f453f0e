import { localized } from '../../../intl';
import { Message } from '../../models/message';
import { isHeld, scheduleOf } from '../../models/send-schedule';
import { idBeforeLateText } from '../../models/utils/late-text-id';
import { DatabaseStore } from '../database-store';
import { isBegunByColleague } from './colleagues-drafts';

/** Whoever writes a letter stops to think, or looks something up. */
const STILL_AT_IT_MS = 5 * 60_000;

/**
 * What others do with a draft that is open here. Whoever sends it should know, or its readers get the same sentences
 * from two people.
 */
export class OthersAtWork {
  /** When somebody else has last written in it, in Unix milliseconds. */
  private wroteAt = 0;
  private hasFormerLeft = false;
  private readonly formerId: string | undefined;

  constructor(private readonly headerMessageId: string) {
    this.formerId = idBeforeLateText(headerMessageId);
  }

  noteText(writtenAt = Date.now()): void {
    this.wroteAt = Math.max(this.wroteAt, writtenAt);
  }

  async lookForFormer(): Promise<void> {
    const { formerId: headerMessageId } = this;
    if (!headerMessageId) return;
    this.follow(await DatabaseStore.findAll<Message>(Message, { headerMessageId }));
  }

  follow(messages: readonly Message[]): void {
    const former = messages.filter(({ headerMessageId }) => headerMessageId === this.formerId);
    if (former.length === 0) return;
    this.hasFormerLeft = former.some(message => !message.draft || isHeld(scheduleOf(message)));
  }

  warnings(): string[] {
    const isAtIt = Math.abs(Date.now() - this.wroteAt) < STILL_AT_IT_MS;
    return [
      ...(isAtIt && isBegunByColleague(this.headerMessageId)
        ? [localized('Somebody else may still be writing this message.')]
        : []),
      ...(this.hasFormerLeft
        ? [localized('An earlier version of this message has already been sent.')]
        : []),
    ];
  }
}
