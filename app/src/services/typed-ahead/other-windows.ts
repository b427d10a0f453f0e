import { ListenerList } from '../../utils/listener-list';
import type { TypedText } from './typed-text';
import { begin, waitingFor, waitingTexts, type WaitingText } from './waiting-text';

/** What the windows tell each other. Unlike actions, it can hold the files that somebody has pasted. */
interface News {
  readonly headerMessageId: string;
  /**
   * An offer goes to a composer window, its wish to the one where the person has begun, and the text back. With a
   * refusal, that window is left alone with the text.
   */
  readonly is: 'offer' | 'wish' | 'refusal' | TypedText;
}

/** Only a window that has gone does not answer, though a busy one may take long. */
const LONGEST_WAIT_MS = 30_000;

const listeners = new ListenerList<[news: News]>();
let channel: BroadcastChannel | undefined;

/** Tells the composer window of a draft, if it is there already, that a text waits for it. Returns whether one does. */
export function offer(headerMessageId: string): boolean {
  const isWaiting = waitingFor(headerMessageId, 'other window') !== undefined;
  if (isWaiting) tell({ headerMessageId, is: 'offer' });
  return isWaiting;
}

/** For a draft that could not be made, and for which the person types in another window. */
export function refuse(headerMessageId: string): void {
  tell({ headerMessageId, is: 'refusal' });
}

/**
 * Lets a composer window go on where the person has begun to write: the window that it was opened from has
 * the keys until this one gets the focus.
 *
 * @param isOffered whether the person may have begun before this window was there
 * @returns what ends that
 */
export function goOnFromOthers(headerMessageId: string, isOffered = false): () => void {
  let awaited: WaitingText | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const giveToComposer = (typed?: TypedText) => {
    clearTimeout(timer);
    const text = awaited ?? begin();
    awaited = null;
    text.afterWord(() => {
      if (typed) text.putBefore(typed);
      text.giveTo(headerMessageId, 'this window');
    });
  };
  const ask = () => {
    // The next keys come behind that text, also while it is on its way.
    awaited = begin();
    awaited.giveTo(headerMessageId, 'on its way');
    timer = setTimeout(giveToComposer, LONGEST_WAIT_MS);
    tell({ headerMessageId, is: 'wish' });
  };
  const stop = listeners.add(({ headerMessageId: id, is }) => {
    if (id !== headerMessageId) return;
    if (typeof is === 'object') giveToComposer(is);
    // Whoever answers a message once more comes back to the window that they have answered it in.
    else if (is === 'offer' && !awaited) ask();
  });
  if (isOffered) ask();
  else connect();
  return () => {
    stop();
    // The window would never close: it waits for what is on its way.
    if (awaited) giveToComposer();
  };
}

function connect(): BroadcastChannel {
  if (channel) return channel;
  channel = new BroadcastChannel('typed-ahead');
  channel.addEventListener('message', ({ data }: MessageEvent<News>) => {
    const { headerMessageId, is } = data;
    listeners.tell(data);
    if (is !== 'wish' && is !== 'refusal') return;
    const wanted = waitingFor(headerMessageId, 'other window');
    if (is === 'refusal') void wanted?.end();
    else if (wanted) wanted.handOver = typed => tell({ headerMessageId, is: typed });
    handOver();
  });
  // Whoever leaves the field goes on elsewhere, maybe in another window.
  window.addEventListener('blur', handOver, true);
  window.addEventListener('browser-window-blur', handOver);
  return channel;
}

const tell = (news: News) => connect().postMessage(news);

function handOver() {
  for (const text of waitingTexts) if (text.handOver && !text.getsKeys()) void text.end();
}
