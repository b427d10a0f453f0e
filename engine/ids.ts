import { hash } from 'node:crypto';

/**
 * Ids that come out the same on every computer that reads the same mail: rules, snoozes and
 * tracking travel between computers and name threads, messages and folders by id, while the ids of
 * accounts are local. Hexadecimal digits only, because ids become names of folders on disk and are
 * joined with "-" and ":" by the client.
 */
export class ObjectIds {
  private readonly address: string;

  constructor(emailAddress: string) {
    this.address = emailAddress.toLowerCase();
  }

  /** `path` in the server's modified UTF-7. */
  folder(path: string): string {
    return this.idOf('Folder', path.toUpperCase() === 'INBOX' ? 'INBOX' : path);
  }

  label(path: string): string {
    return this.idOf('Label', path.toUpperCase() === 'INBOX' ? 'INBOX' : path);
  }

  /** `key` is the Message-ID; a second message that carries it too adds what sets it apart. */
  message(key: string): string {
    return this.idOf('Message', key);
  }

  thread(rootMessageId: string): string {
    return this.idOf('Thread', rootMessageId);
  }

  file(messageId: string, part: string): string {
    return this.idOf('File', `${messageId} ${part}`);
  }

  contact(address: string): string {
    return this.idOf('Contact', address.toLowerCase());
  }

  /** Calendars, lists of tasks and address books, by the decoded path on their server. */
  collection(path: string): string {
    return this.idOf('Collection', path);
  }

  /** An event, task, card or group, by what the standards call its UID. */
  davObject(collectionId: string, uid: string): string {
    return this.idOf('DavObject', `${collectionId} ${uid}`);
  }

  private idOf(className: string, key: string): string {
    return hash('sha256', `${className}\n${this.address}\n${key}`).slice(0, 32);
  }
}
