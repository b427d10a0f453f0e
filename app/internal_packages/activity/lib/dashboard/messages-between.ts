import { DatabaseStore, Message, type Matcher } from 'quenby-exports';

export interface MessageSpan {
  readonly accountIds: readonly string[];
  readonly startDate: Date;
  readonly endDate: Date;
}

const CHUNK_SIZE = 500;
/** A window that is out of sight draws nothing, and an export must come to its end there too. */
const LONGEST_WAIT_FOR_FRAME_MS = 100;

const { id, accountId, date } = Message.attributes;

/** The messages after the start and before the end, oldest first, but no drafts. */
export async function* messagesBetween(
  { accountIds, startDate, endDate }: MessageSpan,
  signal: AbortSignal,
): AsyncGenerator<readonly Message[]> {
  let isLeft: readonly Matcher[] = [date.greaterThan(wholeSeconds(startDate))];
  let last: readonly Message[] = [];
  while (true) {
    await nextFrame();
    const chunk = await DatabaseStore.findAll<Message>(Message)
      .where([accountId.in(accountIds), date.lessThan(wholeSeconds(endDate)), ...isLeft])
      .order(date.ascending())
      .limit(CHUNK_SIZE)
      .background();
    if (signal.aborted) return;
    yield chunk.filter(({ draft }) => !draft);
    if (chunk.length < CHUNK_SIZE) return;

    // Others may share its second.
    const newest = chunk.at(-1)!.date;
    last = [...last, ...chunk].filter(message => message.date.getTime() === newest.getTime());
    isLeft = [date.greaterThanOrEqualTo(newest), id.notIn(last.map(message => message.id))];
  }
}

const wholeSeconds = (time: Date) => new Date(Math.floor(time.getTime() / 1000) * 1000);

const nextFrame = () =>
  new Promise<unknown>(resolve => {
    requestAnimationFrame(resolve);
    setTimeout(resolve, LONGEST_WAIT_FOR_FRAME_MS);
  });
