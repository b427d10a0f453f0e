import { searchTextOf } from '../../app/src/services/search/search-row';
import { filesOfDraft } from '../drafts/files-of-draft';
import { isWrittenSince } from '../drafts/unseen-text';
import type { Engine } from '../engine';
import type { MailChange } from '../mail/mail-change';
import type { MessageJSON } from '../model-json';
import { writeSearchRow } from '../search/write-search-row';
import { oweDownloads } from './downloads';
import type { ReadText } from './read-texts';
import { isKept, type ThreadTexts } from './unsearched-texts';

type Step = (change: MailChange) => void;

/** Stores texts that nobody has asked for, and lets the search find conversations by them. */
export class TextStore {
  /** What messages say whose conversations are not complete yet. */
  private readonly texts = new Map<string, string>();

  constructor(private readonly engine: Engine) {}

  async store(threads: readonly ThreadTexts[]): Promise<void> {
    const steps = threads.flatMap(({ threadId, texts, missing, isLast }) => {
      for (const { place, text } of texts) this.texts.set(place.messageId, text.searchText);
      for (const messageId of missing) this.texts.set(messageId, '');
      const saving = texts.map(
        (text): Step =>
          change =>
            this.save(change, text),
      );
      if (!isLast) return saving;
      const last = saving.pop();
      return saving.concat(change => {
        last?.(change);
        this.index(change, threadId);
      });
    });
    await this.engine.store.changeSlowly(steps, (change, step) => step(change));
  }

  private index(change: MailChange, threadId: string): void {
    const messages = change.messagesOfThread(threadId);
    writeSearchRow(change, threadId, messages, message => this.textOf(change, message) ?? '');
    for (const message of messages) {
      // One that has just come, or was moved meanwhile, is read later. The search may have known it before.
      if (this.textOf(change, message) !== undefined) change.noteSearched(message);
      else change.noteLeftOut(message);
      this.texts.delete(message.id);
    }
    // They may turn up in another folder.
    for (const message of change.lostMessagesOfThread(threadId)) change.noteLeftOut(message);
  }

  private textOf(change: MailChange, { id, plaintext = false }: MessageJSON): string | undefined {
    const text = this.texts.get(id);
    if (text) return text;
    // Of an outdated text that the server does not send again, the search goes on knowing what is here.
    const body = change.body(id);
    return body === undefined ? text : searchTextOf(body, plaintext);
  }

  private save(change: MailChange, { place, files, text, hasFiles }: ReadText): void {
    const message = change.message(place.messageId);
    if (!message) return;
    if (isWrittenSince(this.engine, message, place)) return void this.texts.delete(message.id);
    const { snippet, plaintext, body } = text;
    const known = message.draft ? filesOfDraft(files, text) : files;
    const row = { ...message, files: known, snippet, plaintext };
    change.saveMessage(row);
    if (!isKept(row)) return;
    change.storeBody(row.id, body);
    if (!hasFiles) oweDownloads(change, row.id, files);
  }
}
