import type { WindowOptions } from '../environment/load-settings';

/** The second kind shows a conversation, with the answers that have been begun. */
const TYPES = ['composer', 'thread-popout'];

/** Whether people write in such a window. They want it back when its page or all of Chromium has died. */
export function isForWriting(windowType: string | undefined): boolean {
  return windowType !== undefined && TYPES.includes(windowType);
}

/**
 * For a new page in the place of a former one. It reads the draft as it was saved last: the text that the
 * window was opened with is old by now, and would be saved over the newer one.
 */
export function withSavedDraft<Options extends WindowOptions>(options: Options): Options {
  const { headerMessageId, draftJSON, newDraft, showsQuotedPictures } = options.windowProps ?? {};
  if (options.windowType !== 'composer' || !draftJSON) return options;
  const withoutText = { ...draftJSON, body: null };
  const windowProps = { headerMessageId, draftJSON: withoutText, newDraft, showsQuotedPictures };
  return { ...options, windowProps };
}
