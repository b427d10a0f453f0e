import { Actions, OnlineStatusStore, UndoRedoStore, localized, withDots } from 'quenby-exports';
import { RetinaImg, useLeavingItems, useStores } from 'quenby-component-kit';
import { useEffect, useMemo, useRef, useState, type ReactNode } from 'react';
import { Countdown } from './countdown';
import {
  accountOfMessage,
  getDisplayDuration,
  getUndoSendExpiration,
  isUndoSend,
  sendMessageNow,
  type UndoBlock,
} from './undo-send';

const FADE_MS = 150;
const UNDONE_NOTE_MS = 3000;
/** Screen readers first say which window it is. */
const AFTER_FOCUS_MS = 300;

/** Says for a moment what has just been done, and takes it back. */
export function UndoRedoToast() {
  // Another object for each notice: doing the same once more shows the toast for its full time again.
  const [{ block }, setShown] = useState<{ readonly block: UndoBlock | null }>({ block: null });
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const hold = () => clearTimeout(timer.current);
  const hideLater = (shown: UndoBlock | null) => {
    hold();
    if (shown)
      timer.current = setTimeout(() => setShown({ block: null }), getDisplayDuration(shown));
  };
  useEffect(() => {
    const stopListening = UndoRedoStore.listen(() => {
      const next = UndoRedoStore.getMostRecent();
      setShown({ block: next });
      hideLater(next);
    });
    return () => {
      stopListening();
      hold();
    };
  }, []);

  const toasts = useMemo(() => (block ? [{ key: 'toast', block }] : []), [block]);
  return (
    // There before any notice: screen readers only tell of what changes in it.
    <div className="undo-redo-toast" role="status">
      {useLeavingItems(toasts, FADE_MS).map(({ key, isLeaving, block: shown }) => (
        <div
          key={key}
          className={isLeaving ? 'content leaving' : 'content'}
          // Held longer than a message can be taken back, it would promise too much.
          onMouseEnter={isUndoSend(shown) ? undefined : hold}
          onMouseLeave={() => hideLater(block)}
        >
          {isUndoSend(shown) ? (
            <UndoSendContent block={shown} onSent={() => hideLater(block)} />
          ) : (
            <BasicContent block={shown} />
          )}
        </div>
      ))}
      <UndoneNote />
    </div>
  );
}
UndoRedoToast.displayName = 'UndoRedoToast';
UndoRedoToast.containerRequired = false;

/** For screen readers: an undo only takes the notice away, and that is not spoken. */
function UndoneNote() {
  const [undoneAt, setUndoneAt] = useState<number | null>(null);
  useEffect(
    () =>
      Actions.queueTasks.listen(tasks => {
        if (tasks.some(({ isUndo }) => isUndo)) setUndoneAt(Date.now());
      }),
    [],
  );
  useEffect(() => {
    const timer = setTimeout(() => setUndoneAt(null), UNDONE_NOTE_MS);
    return () => clearTimeout(timer);
  }, [undoneAt]);
  if (undoneAt === null) return null;
  return (
    // Another element each time, since only what is new is spoken.
    <span key={undoneAt} className="visually-hidden">
      {localized('Undoing changes')}
    </span>
  );
}

/**
 * What was sent from a window of its own is told of here while that one still has the focus, and screen readers pass
 * over what comes in a window in the back. So it comes once more when this one has the focus.
 */
function Words({ children }: { readonly children: ReactNode }) {
  const [isHeard, setHeard] = useState(() => document.hasFocus());
  useEffect(() => {
    if (isHeard) return undefined;
    let timer: ReturnType<typeof setTimeout>;
    const sayLater = () => {
      timer = setTimeout(() => setHeard(true), AFTER_FOCUS_MS);
    };
    window.addEventListener('focus', sayLater, { once: true });
    return () => {
      clearTimeout(timer);
      window.removeEventListener('focus', sayLater);
    };
  }, [isHeard]);
  return (
    // Another element, since only what is new is spoken.
    <div key={String(isHeard)} className="message">
      {children}
    </div>
  );
}

function BasicContent({ block }: { readonly block: UndoBlock }) {
  return (
    <>
      <Words>{block.description}</Words>
      <UndoAction />
    </>
  );
}

interface UndoSendContentProps {
  readonly block: UndoBlock;
  readonly onSent: () => void;
}

function UndoSendContent({ block, onSent }: UndoSendContentProps) {
  const isOnline = useStores([OnlineStatusStore], () =>
    OnlineStatusStore.isAccountOnline(accountOfMessage(block)),
  );
  return (
    <>
      <Countdown expiration={getUndoSendExpiration(block)} />
      <Words>
        {isOnline ? localized('Sending soon...') : withDots(localized('Waiting for a connection'))}
      </Words>
      {isOnline && (
        <ToastAction
          image="icon-composer-send.png"
          onPress={() => void sendMessageNow(block).then(onSent)}
        >
          {localized('Send now instead')}
        </ToastAction>
      )}
      <UndoAction />
    </>
  );
}

function UndoAction() {
  return (
    <ToastAction image="undo-icon@2x.png" onPress={() => AppEnv.commands.dispatch('core:undo')}>
      {localized('Undo')}
    </ToastAction>
  );
}

interface ToastActionProps {
  readonly image: string;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

function ToastAction({ image, onPress, children }: ToastActionProps) {
  return (
    <button className="action" onClick={onPress}>
      <RetinaImg name={image} mode={RetinaImg.Mode.ContentIsMask} />
      {children}
    </button>
  );
}
