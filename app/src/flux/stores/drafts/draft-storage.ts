import { isBrowser } from '../../../platform/current-platform';
import type { Message } from '../../models/message';
import type { SyncbackDraftTask } from '../../tasks/syncback-draft-task';
import { desktopDrafts } from './desktop-drafts';
import { hostedDrafts } from './hosted-drafts';

/** Names a draft in one account. Its Message-ID stays when it moves to another. */
export type DraftPlace = Pick<Message, 'accountId' | 'headerMessageId'>;

export interface StoredDraft extends DraftPlace {
  readonly id: string;
}

/** Where drafts are kept, on the desktop and in the browser. Whoever saves one queues its task first. */
export interface DraftStorage {
  /** Whether drafts can be saved at the moment, as far as this window knows. */
  hasRoom(): boolean;
  /** How long the end of a window waits for its last saves. */
  readonly longestWaitAtEnd: number;
  /** Whether the mail service may lack what was written last. On the desktop nothing lies between them. */
  isUndelivered(headerMessageId: string): boolean;
  /** Resolves when the draft is safe. False: it waits on disk until its account has a sync engine. */
  keep(save: SyncbackDraftTask): Promise<boolean>;
  /** Writes down what somebody is still writing, without telling anybody: the page may die before the next save. */
  writeDown(save: SyncbackDraftTask): Promise<void>;
  /** Resolves when views can show the draft, with whether the conversations of this window do. */
  show(save: SyncbackDraftTask): Promise<boolean>;
  /** The last save of a draft that the database does not know of, since it waits on disk. */
  waitingSaveOf(headerMessageId: string): Promise<SyncbackDraftTask | undefined>;
  /** For a draft that nobody wants any more. Whether there was anything to delete. */
  drop(
    draft: DraftPlace & { readonly id?: string | undefined },
    keepsFiles?: boolean,
  ): Promise<boolean>;
  /** Deletes what a draft has left behind in an account that it has moved on from. */
  dropFormerCopy(copy: StoredDraft, keepsFiles: boolean): Promise<void>;
  /** For a draft that another device has sent, when what was written in it here has become another draft. */
  stopDelivery(draft: DraftPlace): Promise<void>;
}

export const draftStorage: DraftStorage = isBrowser() ? hostedDrafts : desktopDrafts;
