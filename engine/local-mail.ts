/*
 * Wires up the parts that handle one account's mail and hands them out as one bundle. The parts
 * are built in order of need: metadata goes into the store, the store into the folders, and these
 * into the places. All of them work on the one database and the one state file that the caller
 * passes in.
 */
import type { Account } from './account';
import type { MailDatabase } from './database/mail-database';
import type { DeltaPrinter } from './deltas';
import { StoredDrafts } from './drafts/stored-drafts';
import { Folders } from './folders/folders';
import { ObjectIds } from './ids';
import { MailStore } from './mail/mail-store';
import { Places } from './mail/places';
import { Wishes } from './mail/wishes';
import { StoredMetadata } from './metadata/stored-metadata';
import { SentMail } from './sending/sent-mail';
import type { StateFile } from './state-file';

/** An account's mail as this computer has it, in the database and in the state file. */
export interface LocalMail {
  readonly account: Account;
  readonly ids: ObjectIds;
  /**
   * Opened by the caller, who also has to close it: nothing here does.
   */
  readonly state: StateFile;
  readonly store: MailStore;
  readonly folders: Folders;
  readonly places: Places;
  readonly wishes: Wishes;
  readonly metadata: StoredMetadata;
  readonly drafts: StoredDrafts;
  readonly sentMail: SentMail;
}

export function localMail(
  account: Account,
  state: StateFile,
  database: MailDatabase,
  printer: DeltaPrinter,
): LocalMail {
  const metadata = new StoredMetadata(state);
  const store = new MailStore(database, account, metadata, printer);
  const folders = new Folders(store, state);
  // Gets neither the database nor the state file, so `Places` and the users of the bundle must
  // share this very instance.
  const wishes = new Wishes();
  const drafts = new StoredDrafts(state);
  return {
    account,
    ids: new ObjectIds(account.emailAddress),
    state,
    store,
    folders,
    places: new Places(database, folders, wishes, drafts),
    wishes,
    metadata,
    drafts,
    sentMail: new SentMail(state),
  };
}
