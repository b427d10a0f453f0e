import { DatabaseStore, Message, type Matcher } from 'quenby-exports';

export interface MessageSpan {
  readonly accountIds: readonly string[];
  readonly startDate: Date;
  readonly endDate: Date;
}

const CHUNK_SIZE = 500;

const { id, accountId, date } = Message.attributes;

/** The messages after the start and before the end, oldest first, but no drafts. */
export async function* messagesBetween(
  span: MessageSpan,
  signal: AbortSignal,
): AsyncGenerator<readonly Message[]> {
  let newest: readonly Message[] = [];
  let next: Promise<readonly Message[]> | null = read(span, [
    date.greaterThan(wholeSeconds(span.startDate)),
  ]);
  while (next) {
    const chunk: readonly Message[] = await next;
    if (signal.aborted) return;
    newest = ofNewestSecond([...newest, ...chunk]);
    // Read while the caller is busy with this one.
    next = chunk.length < CHUNK_SIZE ? null : read(span, following(newest));
    yield chunk.filter(({ draft }) => !draft);
  }
}

async function read(
  { accountIds, endDate }: MessageSpan,
  position: readonly Matcher[],
): Promise<readonly Message[]> {
  return DatabaseStore.findAll<Message>(Message)
    .where([accountId.in(accountIds), date.lessThan(wholeSeconds(endDate)), ...position])
    .order(date.ascending())
    .limit(CHUNK_SIZE)
    .background();
}

function ofNewestSecond(messages: readonly Message[]): readonly Message[] {
  const newest = messages.at(-1)?.date.getTime();
  return messages.filter(message => message.date.getTime() === newest);
}

/** Others may share the second of the last ones. */
function following(newest: readonly Message[]): readonly Matcher[] {
  return [date.greaterThanOrEqualTo(newest[0]!.date), id.notIn(newest.map(message => message.id))];
}

const wholeSeconds = (time: Date) => new Date(Math.floor(time.getTime() / 1000) * 1000);
