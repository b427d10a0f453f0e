import { Readable } from 'node:stream';
import type {
  CopyResponseObject,
  ExpungeEvent,
  FetchMessageObject,
  FetchOptions,
  FetchQueryObject,
  ImapFlow,
  MessageStructureObject,
} from 'imapflow';
import { imapUtf7 } from '../../app/src/utils/imap-utf7';
import { hasFiles, readHeaders, USED_HEADER_FIELDS, type MessageHeaders } from '../message';
import { usualFlags } from './flag-names';
import { isRefusal, NO_CHANGES_HERE, ServerRefusal } from './server-refusal';
import { uidSet, uidSets } from './uid-set';

/** Fewer round trips for large attachments than the library's 64 kB. */
const DOWNLOAD_CHUNK = 1_000_000;

const DAY = 86_400_000;

/** In bytes. Nobody's mail rules look for what only stands behind that. */
const LONGEST_HEADER = 64_000;

/** In a folder, for a message that the server does not find by itself. */
const MOST_NEWEST = 200;

/** For changes in a row, when others change marks during each answer. */
const MOST_QUESTIONS = 3;

type SearchQuery = Parameters<ImapFlow['search']>[0];

/** A part of a message, or its first `maxLength` bytes. */
export interface WantedPart {
  readonly key: string;
  readonly maxLength?: number;
}

export interface MessageFlags {
  readonly uid: number;
  readonly flags: ReadonlySet<string>;
  /** Where the counting of changes stood when they last changed, if the server counts. */
  readonly modseq?: bigint;
}

/** What the server tells of a message before its body is fetched. */
export interface MessageSummary extends MessageFlags {
  /** The header fields as they were sent. Their text may be in any charset. */
  readonly headers: Buffer;
  readonly structure: MessageStructureObject | undefined;
  readonly size: number;
  readonly arrivedAt: Date;
  /** Gmail's own id: the same for one message in several folders. */
  readonly gmailId?: string;
}

/** A message as the database takes it in. */
export interface ListedMessage extends Omit<MessageSummary, 'headers' | 'structure'> {
  /** An error where they cannot be read. */
  readonly headers: MessageHeaders | Error;
  /** Only of messages with files: the others need not carry it from thread to thread. */
  readonly structure: MessageStructureObject | undefined;
}

/** A message as it was sent, or its beginning. */
export interface FoundSource {
  readonly uid: number;
  readonly source: Buffer;
  /** Of all the message. */
  readonly size: number;
}

/** Where messages went: the new UIDs by the old ones, when the server tells. */
export interface Moved {
  readonly uids: ReadonlyMap<number, number> | undefined;
}

/**
 * The folder that a session has open. Every method throws when the server refuses or the
 * connection is lost; see `ImapSession`.
 */
export class OpenFolder {
  readonly uidValidity: number;
  readonly uidNext: number;
  readonly exists: number;
  /** Where the counting of changes stands; "" when the server does not count them. */
  readonly highestModseq: string;
  /** These two for whoever looks for many messages: the server would say the same each time. */
  private hasRefusedSearch = false;
  private lastNewest:
    { readonly exists: number; readonly names: ReadonlyMap<number, string> } | undefined;

  private constructor(
    private readonly client: ImapFlow,
    readonly path: string,
    private readonly refused: (what: string) => never,
  ) {
    const { mailbox } = client;
    if (!mailbox) throw new Error(`SELECT ${path} - the connection was lost`);
    // Without this a server's numbers hold for good.
    this.uidValidity = Number(mailbox.uidValidity ?? 1);
    this.uidNext = mailbox.uidNext;
    this.exists = mailbox.exists;
    this.highestModseq = mailbox.noModseq ? '' : String(mailbox.highestModseq ?? '');
  }

  /** Of the folder that the client has just selected. */
  static async selected(
    client: ImapFlow,
    path: string,
    refused: (what: string) => never,
  ): Promise<OpenFolder> {
    const { mailbox } = client;
    // Not every server says which number comes next.
    if (mailbox && (mailbox.uidNext as number | undefined) === undefined) {
      const found = mailbox.exists > 0 && (await client.search({ uid: '*' }, { uid: true }));
      if (mailbox.exists > 0 && !found) refused(`SEARCH in ${path}`);
      mailbox.uidNext = 1 + ((found || []).at(-1) ?? 0);
    }
    return new OpenFolder(client, path, refused);
  }

  /** All UIDs, ascending. Messages marked as deleted count as gone. */
  async uids(): Promise<number[]> {
    if (this.client.mailbox && this.client.mailbox.exists === 0) return [];
    return this.search({ deleted: false });
  }

  /** Those that `uids` leaves out. */
  async uidsMarkedAsDeleted(): Promise<number[]> {
    if (this.client.mailbox && this.client.mailbox.exists === 0) return [];
    return this.search({ deleted: true });
  }

  /**
   * The same as the server has it now, with those that are marked as deleted: other programs leave them lying,
   * and may still show them.
   */
  async uidsWithDeleted(): Promise<number[]> {
    // Where nothing lies, STATUS of some servers goes on saying so for a second.
    await this.client.noop();
    if (this.client.mailbox && this.client.mailbox.exists === 0) return [];
    return this.search({ all: true });
  }

  /** UIDs from the given one on, ascending. */
  async uidsFrom(uid: number): Promise<number[]> {
    if (this.client.mailbox && this.client.mailbox.exists === 0) return [];
    const found = await this.search({ uid: `${uid}:*`, deleted: false });
    // "*" is the last message, even when its UID is lower than the one asked for.
    return found.filter(other => other >= uid);
  }

  /** UIDs of what has reached the folder since that day, ascending. There may be older ones among them. */
  async uidsSince(day: Date): Promise<number[]> {
    if (this.client.mailbox && this.client.mailbox.exists === 0) return [];
    const found = await this.searchUnlessRefused({ since: dayBefore(day), deleted: false });
    return found ?? [...(await this.newest()).keys()];
  }

  /** When the last message has come there; undefined where none lies. */
  async lastArrival(): Promise<Date | undefined> {
    if (this.exists === 0) return undefined;
    let last: Date | undefined;
    for await (const { internalDate } of this.fetch('*', { internalDate: true })) {
      last = new Date(internalDate ?? 0);
    }
    return last;
  }

  /** Which of the messages had reached the server by that time, going by its clock. */
  async arrivedBefore(time: Date, uids: readonly number[]): Promise<number[]> {
    const found: number[] = [];
    for (const set of uidSets(uids)) {
      for await (const message of this.fetch(set, { internalDate: true })) {
        const { internalDate, uid } = message;
        if (internalDate && new Date(internalDate) < time) found.push(uid);
      }
    }
    return found;
  }

  /** Which of the messages up to that UID are unread, and which have a star. */
  async markedUpTo(uid: number): Promise<Readonly<Record<'unread' | 'starred', number[]>>> {
    const range = `1:${uid}`;
    return {
      unread: await this.search({ uid: range, seen: false }),
      starred: await this.search({ uid: range, flagged: true }),
    };
  }

  /**
   * Finds messages by their Message-ID, given without angle brackets.
   *
   * @param since when they can have come there at the earliest. In a large folder many servers read all others
   * from the disk.
   */
  async uidsOfMessageId(headerMessageId: string, since?: Date): Promise<number[]> {
    if (this.client.mailbox && this.client.mailbox.exists === 0) return [];
    const found = await this.searchUnlessRefused({
      ...(since && { since: dayBefore(since) }),
      deleted: false,
      // Some servers find nothing without the brackets.
      header: { 'Message-ID': `<${headerMessageId}>` },
    });
    // Servers find it within a longer one too, such as that of a draft that was made of another.
    const others = new Set<number>();
    for (const set of uidSets(found ?? [])) {
      for await (const { headers, uid } of this.fetch(set, { headers: ['Message-ID'] })) {
        const name = headers && messageIdIn(headers);
        if (name && name !== headerMessageId) others.add(uid);
      }
    }
    const named = found?.filter(uid => !others.has(uid)) ?? [];
    if (named.length > 0) return named;
    // Nearly always it has just come, and a server's index may be behind.
    const newest = [...(await this.newest())];
    return newest.filter(([, name]) => name === headerMessageId).map(([uid]) => uid);
  }

  /**
   * The Message-IDs of what has come last, by UID. By their places in the folder: a list of all UIDs can be long.
   */
  private async newest(): Promise<ReadonlyMap<number, string>> {
    const exists = this.client.mailbox ? this.client.mailbox.exists : 0;
    if (this.lastNewest?.exists === exists) return this.lastNewest.names;
    const found: [number, string][] = [];
    const range = `${Math.max(1, exists - MOST_NEWEST + 1)}:*`;
    const query = { uid: true, flags: true, headers: ['Message-ID'] };
    for await (const { uid, flags, headers } of this.fetch(range, query, { uid: false })) {
      if (headers && !usualFlags(flags).has('\\Deleted')) found.push([uid, messageIdIn(headers)]);
    }
    const names = new Map(found.sort(([a], [b]) => a - b));
    this.lastNewest = { exists, names };
    return names;
  }

  /**
   * Newest first, so that what people look for is there before the rest. Some servers tell the
   * structure of a broken message in a way that nobody can read: then it comes without.
   */
  async *summaries(uids: readonly number[]): AsyncGenerator<MessageSummary> {
    const missing = new Set(uids);
    for await (const summary of this.summariesNow(uids, true)) {
      missing.delete(summary.uid);
      yield summary;
    }
    if (missing.size > 0) yield* this.summariesNow([...missing], false);
  }

  /** The same at once, with their headers read. */
  async listed(uids: readonly number[]): Promise<ListedMessage[]> {
    const messages: ListedMessage[] = [];
    for await (const summary of this.summaries(uids)) {
      const structure = hasFiles(summary.structure) ? summary.structure : undefined;
      messages.push({ ...summary, headers: headersOf(summary), structure });
    }
    return messages;
  }

  private async *summariesNow(
    uids: readonly number[],
    bodyStructure: boolean,
  ): AsyncGenerator<MessageSummary> {
    const query = {
      flags: true,
      internalDate: true,
      size: true,
      bodyStructure,
      headers: [...USED_HEADER_FIELDS],
    };
    for (const set of uidSets(uids).reverse()) {
      for await (const message of this.fetch(set, query)) {
        // A change of flags that arrives meanwhile comes as a message without the rest.
        if (!message.headers) continue;
        yield {
          uid: message.uid,
          flags: usualFlags(message.flags),
          headers: message.headers,
          structure: message.bodyStructure,
          size: message.size ?? 0,
          arrivedAt: new Date(message.internalDate ?? Date.now()),
          ...(message.emailId &&
            this.client.capabilities.has('X-GM-EXT-1') && { gmailId: message.emailId }),
        };
      }
    }
  }

  async flags(uids: readonly number[]): Promise<MessageFlags[]> {
    const found: MessageFlags[] = [];
    for (const set of uidSets(uids)) {
      for await (const message of this.fetch(set, { flags: true })) {
        if (message.flags) found.push({ uid: message.uid, flags: usualFlags(message.flags) });
      }
    }
    return found;
  }

  /**
   * Runs `work` and returns whether the server has told meanwhile that messages are gone. It does so at the
   * end of an answer, in which they still stand as if they were there.
   */
  async losesMessagesDuring(work: () => Promise<void>): Promise<boolean> {
    let hasLost = false;
    const onExpunge = () => void (hasLost = true);
    this.client.on('expunge', onExpunge);
    try {
      await work();
    } finally {
      this.client.off('expunge', onExpunge);
    }
    return hasLost;
  }

  /**
   * Flags changed and messages removed since the given count of changes, and where the counting
   * stands now. `vanished` is undefined when the server cannot tell: then only a comparison of all
   * UIDs shows what is gone. `known`: the messages that can be missed.
   */
  async changesSince(
    modseq: string,
    known: () => Iterable<number>,
  ): Promise<{
    readonly flags: readonly MessageFlags[];
    readonly vanished: readonly number[] | undefined;
    readonly highestModseq: string;
  }> {
    const vanished: number[] = [];
    let left: Set<number> | undefined;
    const onExpunge = ({ uid }: ExpungeEvent) => {
      // A server may name every number there is, and often names them more than once.
      left ??= new Set(known());
      if (uid !== undefined && left.delete(uid)) vanished.push(uid);
    };
    // What changes during the answer stands at its end once more: the last word counts.
    const flags = new Map<number, MessageFlags>();
    let isWhole = false;
    this.client.on('expunge', onExpunge);
    try {
      const options = { changedSince: BigInt(modseq) };
      for (let questions = 0; !isWhole && questions < MOST_QUESTIONS; questions++) {
        isWhole = true;
        for await (const message of this.fetch('1:*', { flags: true }, options)) {
          const { uid }: { readonly uid?: number } = message;
          // Without QRESYNC it stands there with no UID, and nobody can tell which message is meant.
          if (uid === undefined) isWhole = false;
          else if (message.flags) flags.set(uid, { uid, flags: usualFlags(message.flags) });
        }
      }
    } finally {
      this.client.off('expunge', onExpunge);
    }
    const { mailbox, enabled } = this.client;
    const reached = String((mailbox && mailbox.highestModseq) || this.highestModseq);
    return {
      flags: [...flags.values()],
      vanished: enabled.has('QRESYNC') ? vanished : undefined,
      highestModseq: isWhole ? reached : modseq,
    };
  }

  /** How messages are built; the ones that are gone are missing. */
  async structures(uids: readonly number[]): Promise<Map<number, MessageStructureObject>> {
    const structures = new Map<number, MessageStructureObject>();
    for (const set of uidSets(uids)) {
      for await (const message of this.fetch(set, { bodyStructure: true })) {
        if (message.bodyStructure) structures.set(message.uid, message.bodyStructure);
      }
    }
    return structures;
  }

  /** The headers of messages by their UIDs, as they were sent. */
  async headers(uids: readonly number[]): Promise<Map<number, Buffer>> {
    const headers = new Map<number, Buffer>();
    const query = { bodyParts: [{ key: 'header', maxLength: LONGEST_HEADER }] };
    for (const set of uidSets(uids)) {
      for await (const message of this.fetch(set, query)) {
        if (message.headers) headers.set(message.uid, message.headers);
      }
    }
    return headers;
  }

  /** The same parts of several messages, as they were sent, transfer encoding included. */
  async *parts(
    uids: readonly number[],
    parts: readonly WantedPart[],
  ): AsyncGenerator<{ readonly uid: number; readonly parts: ReadonlyMap<string, Buffer> }> {
    for (const set of uidSets(uids)) {
      const query = { bodyParts: [...parts] };
      for await (const message of this.fetch(set, query)) {
        if (message.bodyParts) yield { uid: message.uid, parts: message.bodyParts };
      }
    }
  }

  /**
   * Whole messages as they were sent, or their first `maxLength` bytes. Large ones are for `download`.
   */
  async *sources(uids: readonly number[], maxLength?: number): AsyncGenerator<FoundSource> {
    const query = { source: maxLength === undefined ? true : { start: 0, maxLength }, size: true };
    for (const set of uidSets(uids)) {
      for await (const { uid, source, size = 0 } of this.fetch(set, query)) {
        if (source) yield { uid, source, size };
      }
    }
  }

  /**
   * The same for messages up to a size. Of larger ones nothing comes but how large they are: the beginnings of a
   * mailbox's photos are a third of what it would send.
   */
  async *smallSources(uids: readonly number[], largest: number): AsyncGenerator<FoundSource> {
    const small = new Set(uids);
    for (const set of uidSets(uids)) {
      for await (const { uid, size = 0 } of this.fetch(set, { size: true })) {
        if (size <= largest) continue;
        small.delete(uid);
        yield { uid, source: Buffer.alloc(0), size };
      }
    }
    yield* this.sources([...small], largest);
  }

  /** Some bytes of a part, as it was sent; undefined when the message is gone. */
  async slice(
    uid: number,
    part: string,
    start: number,
    maxLength: number,
  ): Promise<Buffer | undefined> {
    const query = { bodyParts: [{ key: part, start, maxLength }] };
    const message = await this.fetchOne(uid, query);
    return message ? message.bodyParts?.values().next().value : undefined;
  }

  /** One part, or with no part the whole message, as a stream; null when the message is gone. */
  async download(uid: number, part?: string): Promise<Readable | null> {
    const options = { uid: true, decodeText: false, chunkSize: DOWNLOAD_CHUNK };
    const download = this.client.download(String(uid), part, options);
    const { content } = await download.catch(error => this.fail(error));
    return content ? Readable.from(this.pieces(content), { objectMode: false }) : null;
  }

  private async *pieces(content: Readable): AsyncGenerator<Buffer> {
    try {
      yield* content;
    } catch (error) {
      this.fail(error);
    }
  }

  async addFlags(uids: readonly number[], flags: readonly string[]): Promise<void> {
    this.requireLasting(flags);
    for (const set of uidSets(uids)) {
      const done = await this.client.messageFlagsAdd(set, [...flags], { uid: true });
      if (!done) this.refused(`STORE in ${this.path}`);
    }
  }

  /** Whether messages here can bear marks that no standard knows. */
  get keepsKeywords(): boolean {
    const { mailbox } = this.client;
    return !mailbox || !mailbox.permanentFlags || mailbox.permanentFlags.has('\\*');
  }

  /** The marks of one message as everybody has left them; undefined when it is gone. */
  async currentFlags(uid: number): Promise<MessageFlags | undefined> {
    // Some servers tell a session of other people's changes only when it asks for news.
    await this.client.noop();
    const message = await this.fetchOne(uid, { flags: true });
    const flags = usualFlags(message ? message.flags : undefined);
    if (!message || !message.flags || flags.has('\\Deleted')) return undefined;
    return { uid, flags, ...(message.modseq && { modseq: message.modseq }) };
  }

  /**
   * Adds a mark unless somebody has changed the others since. Where the server does not count changes, it
   * is always added. Only another look tells what has happened.
   */
  async addFlagIfUnchanged({ uid, modseq }: MessageFlags, flag: string): Promise<void> {
    const condition = modseq !== undefined && { unchangedSince: modseq };
    const options = { uid: true, ...condition };
    const done = await this.client.messageFlagsAdd(String(uid), [flag], options);
    if (!done) this.refused(`STORE in ${this.path}`);
  }

  async removeFlags(uids: readonly number[], flags: readonly string[]): Promise<void> {
    this.requireLasting(flags);
    for (const set of uidSets(uids)) {
      const done = await this.client.messageFlagsRemove(set, [...flags], { uid: true });
      if (!done) this.refused(`STORE in ${this.path}`);
    }
  }

  /** For moving: what cannot be removed here afterwards is not copied either. */
  async copy(uids: readonly number[], targetPath: string): Promise<Moved> {
    this.requireLasting(['\\Deleted']);
    const copied = await this.client.messageCopy(uidSet(uids), imapUtf7.decode(targetPath), {
      uid: true,
    });
    return movedOf(copied) ?? this.refused(`COPY to ${targetPath}`);
  }

  get canMove(): boolean {
    return this.client.capabilities.has('MOVE');
  }

  /** Only where `canMove`: the library's substitute also removes what other programs have marked. */
  async move(uids: readonly number[], targetPath: string): Promise<Moved> {
    if (!this.canMove) throw new Error('OpenFolder::move - the server does not offer it');
    const moved = await this.client.messageMove(uidSet(uids), imapUtf7.decode(targetPath), {
      uid: true,
    });
    return movedOf(moved) ?? this.refused(`MOVE to ${targetPath}`);
  }

  /**
   * Removes messages for good. Without UIDPLUS a server can only remove everything that is marked
   * as deleted, by whomever; then ours stay marked, unless they are the only ones.
   */
  async remove(uids: readonly number[]): Promise<void> {
    if (uids.length === 0) return;
    await this.addFlags(uids, ['\\Deleted']);
    if (!this.client.capabilities.has('UIDPLUS')) {
      const ours = new Set(uids);
      const marked = await this.uidsMarkedAsDeleted();
      if (marked.some(uid => !ours.has(uid))) return;
    }
    for (const set of uidSets(uids)) {
      const done = await this.client.messageDelete(set, { uid: true });
      if (!done) this.refused(`EXPUNGE in ${this.path}`);
    }
  }

  /**
   * Where the person may not change a mark, many servers say yes and do nothing. They name the ones that can be
   * changed when the folder is opened.
   */
  private requireLasting(flags: readonly string[]): void {
    const { mailbox } = this.client;
    if (!mailbox) return;
    const { permanentFlags, readOnly } = mailbox;
    const named = permanentFlags && usualFlags(permanentFlags);
    const lasts = (flag: string) => (named ? named.has(flag) || !flag.startsWith('\\') : !readOnly);
    if (flags.every(lasts)) return;
    throw new ServerRefusal(`STORE in ${this.path}`, 'Permission denied', NO_CHANGES_HERE);
  }

  private async *fetch(
    uids: string,
    query: FetchQueryObject,
    options: FetchOptions = {},
  ): AsyncGenerator<FetchMessageObject> {
    try {
      yield* this.client.fetch(uids, query, { uid: true, ...options });
    } catch (error) {
      this.fail(error);
    }
  }

  private fetchOne(uid: number, query: FetchQueryObject): Promise<FetchMessageObject | false> {
    const message = this.client.fetchOne(String(uid), query, { uid: true });
    return message.catch(error => this.fail(error));
  }

  /** Other than after most commands, the library throws when a FETCH is refused. */
  private fail(error: unknown): never {
    if (isRefusal(error)) this.refused(`FETCH in ${this.path}`);
    throw error;
  }

  private async search(query: SearchQuery): Promise<number[]> {
    const found = await this.client.search(query, { uid: true });
    return found || this.refused(`SEARCH in ${this.path}`);
  }

  /** Undefined where it is refused: some servers only know the simplest questions. */
  private async searchUnlessRefused(query: SearchQuery): Promise<number[] | undefined> {
    if (this.hasRefusedSearch) return undefined;
    try {
      return await this.search(query);
    } catch (error) {
      if (!(error instanceof ServerRefusal)) throw error;
      this.hasRefusedSearch = true;
      // It has not looked for news then either.
      await this.client.noop();
      return undefined;
    }
  }
}

/** The server counts days by its own clock, wherever it stands. */
function dayBefore(time: Date): Date {
  return new Date(time.getTime() - DAY);
}

/** Of a message whose header may hold nothing else. */
function messageIdIn(header: Buffer): string {
  return readHeaders(header, { time: 0, size: 0 }).hMsgId;
}

function headersOf({ headers, arrivedAt, size }: MessageSummary): MessageHeaders | Error {
  try {
    return readHeaders(headers, { time: Math.floor(arrivedAt.getTime() / 1000), size });
  } catch (error) {
    return error as Error;
  }
}

function movedOf(response: CopyResponseObject | false | undefined): Moved | undefined {
  return response ? { uids: response.uidMap } : undefined;
}
