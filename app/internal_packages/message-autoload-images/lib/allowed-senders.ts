import { Platform, Utils } from 'quenby-exports';

/** Where the addresses are kept whose pictures may load. */
interface SenderList {
  /** What the log calls it. */
  readonly name: string;
  read(): Promise<readonly string[]>;
  write(senders: readonly string[]): Promise<void>;
}

const STORAGE_KEY = 'quenby.autoload-images-whitelist';

const filePath = () => `${AppEnv.getConfigDirPath()}/autoload-images-whitelist.txt`;

/** One address in each line: people take one out again by hand. */
const inFile: SenderList = {
  name: 'whitelist',
  async read() {
    const { exists, readText } = Platform.filesBridge;
    return (await exists(filePath())) ? (await readText(filePath())).split(/[\r\n]+/) : [];
  },
  write: senders => Platform.filesBridge.replace(filePath(), senders.join('\n')),
};

const inBrowser: SenderList = {
  name: 'the allowlist',
  read: async () => JSON.parse(localStorage.getItem(STORAGE_KEY) || '[]'),
  write: async senders => localStorage.setItem(STORAGE_KEY, JSON.stringify(senders)),
};

const list = Platform.isBrowser() ? inBrowser : inFile;

/** The mailbox behind an address. Null for what is no address: many senders would share it. */
export function mailboxOf(email: string): string | null {
  const mailbox = Utils.toEquivalentEmailForm(email);
  return mailbox === '@' ? null : mailbox;
}

/** None when they cannot be read. */
export async function storedSenders(): Promise<readonly string[]> {
  try {
    return await readSenders();
  } catch (error) {
    console.error('AutoloadImagesStore could not read the allowlist: ', error);
    return [];
  }
}

let lastChange: Promise<void> = Promise.resolve();
let underWay = 0;

/** Whether the window can go without taking one along. Else it calls back. */
export function areSendersStored(callBack: () => void): boolean {
  if (underWay > 0) void lastChange.then(callBack);
  return underWay === 0;
}

/** Other windows add to the list as well, so it is read again each time. */
export function storeSender(mailbox: string): Promise<void> {
  underWay += 1;
  return (lastChange = lastChange.then(async () => {
    try {
      // When this fails, nothing is written: the list would be left with one sender.
      const senders = await readSenders();
      await list.write([...new Set([...senders, mailbox])]);
    } catch (error) {
      console.error(`AutoloadImagesStore could not save ${list.name}: `, error);
    } finally {
      underWay -= 1;
    }
  }));
}

async function readSenders(): Promise<readonly string[]> {
  return (await list.read()).map(mailboxOf).filter(mailbox => mailbox !== null);
}
