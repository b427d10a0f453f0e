import {
  Actions,
  DatabaseStore,
  MailboxPerspective,
  Matcher,
  Platform,
  Thread,
  localized,
} from 'quenby-exports';

/** Mail servers and computers do not agree to the second about when a message was sent. */
const DATE_EPSILON = 60;

const { firstMessageTimestamp, lastMessageReceivedTimestamp, lastMessageSentTimestamp, subject } =
  Thread.attributes;

/** Opens the conversation that a link from elsewhere names. */
export function activate(): void {
  Platform.ipcBridge.on('openThreadFromWeb', (_event, link: string) => void openThread(link));
}

async function openThread(link: string): Promise<void> {
  const names = new URLSearchParams(link.slice(link.indexOf('?') + 1));
  try {
    const thread = await findThread(names);
    if (!thread) throw new Error('Thread not found');
    // The mailbox in view has nothing to do with it: what lies in the trash would not show in the inbox.
    Actions.popoutThread(thread, MailboxPerspective.forThread(thread));
  } catch (error) {
    AppEnv.reportError(error as Error);
    const name = names.get('subject') ?? '';
    // The person has followed the link elsewhere, and other windows may lie over this one.
    AppEnv.show();
    AppEnv.focus();
    void AppEnv.showErrorDialog(localized('The thread %@ does not exist in your mailbox!', name));
  }
}

async function findThread(names: URLSearchParams): Promise<Thread | null> {
  const title = names.get('subject');
  const date = Number(names.get('date'));
  const lastDate = Number(names.get('lastDate'));
  if (!title || !(date || lastDate)) return null;
  const isInTime = date
    ? near(firstMessageTimestamp, date)
    : new Matcher.Or([
        near(lastMessageSentTimestamp, lastDate),
        near(lastMessageReceivedTimestamp, lastDate),
      ]);
  return DatabaseStore.findBy<Thread>(Thread, [subject.equal(title), isInTime]);
}

function near(time: typeof firstMessageTimestamp, seconds: number) {
  const dateAt = (moment: number) => new Date(moment * 1000);
  return new Matcher.And([
    time.greaterThan(dateAt(seconds - DATE_EPSILON)),
    time.lessThan(dateAt(seconds + DATE_EPSILON)),
  ]);
}
