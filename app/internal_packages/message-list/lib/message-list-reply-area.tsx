import { useSyncExternalStore } from 'react';
import { RetinaImg, pressable } from 'quenby-component-kit';
import { localized } from 'quenby-exports';

export type ReplyType = 'reply' | 'reply-all';

interface MessageListReplyAreaProps {
  readonly onClick: () => void;
  readonly replyType: ReplyType;
}

/** Invites to answer, below the last message. */
export default function MessageListReplyArea({ onClick, replyType }: MessageListReplyAreaProps) {
  // With this key a new draft has no formatting.
  const isAltDown = useSyncExternalStore(followAltKey, () => AppEnv.keymaps.getIsAltKeyDown());
  return (
    <div
      className="footer-reply-area-wrap"
      // The focus stays where it is: the composer takes it in a moment.
      onMouseDown={event => event.preventDefault()}
      {...pressable(onClick)}
    >
      <div className="footer-reply-area">
        <RetinaImg name={`${replyType}-footer.png`} mode={RetinaImg.Mode.ContentIsMask} />
        <span className="reply-text">
          {isAltDown ? localized('Write a plain text reply…') : localized('Write a reply…')}
        </span>
      </div>
    </div>
  );
}
MessageListReplyArea.displayName = 'MessageListReplyArea';

function followAltKey(update: () => void): () => void {
  const type = AppEnv.keymaps.EVENT_ALT_KEY_STATE_CHANGE;
  document.addEventListener(type, update);
  return () => document.removeEventListener(type, update);
}
