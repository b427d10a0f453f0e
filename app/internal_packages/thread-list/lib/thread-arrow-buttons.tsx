import { FocusedContentStore, localized, threadIdOfRow } from 'quenby-exports';
import { RetinaImg, pressable, useStores } from 'quenby-component-kit';
import { ThreadListStore } from './thread-list-store';

interface ThreadArrowButtonProps {
  readonly direction: 'up' | 'down';
  readonly title: string;
  readonly command: string;
  /** There is nothing further that way. */
  readonly isAtEnd: () => boolean;
}

/** Leads from the open conversation to the next one. */
function ThreadArrowButton({ direction, title, command, isAtEnd }: ThreadArrowButtonProps) {
  const disabled = useStores([ThreadListStore, FocusedContentStore], isAtEnd);
  return (
    <div
      {...pressable(() => {
        if (!disabled) AppEnv.commands.dispatch(command);
      })}
      className={`btn-icon message-toolbar-arrow ${disabled ? 'disabled ' : ''}${direction}`}
      tabIndex={disabled ? -1 : 0}
      aria-disabled={disabled}
      title={title}
      aria-label={title}
    >
      <RetinaImg
        name={`toolbar-${direction}-arrow.png`}
        mode={RetinaImg.Mode.ContentIsMask}
        aria-hidden
      />
    </div>
  );
}

function isFocusedAt(index: number): boolean {
  const row = ThreadListStore.dataSource().get(index);
  // The last row can be a message of the conversation.
  return Boolean(row) && threadIdOfRow(row!.id) === FocusedContentStore.focusedId('thread');
}

export function DownButton() {
  return (
    <ThreadArrowButton
      direction="down"
      title={localized('Next thread')}
      command="core:next-item"
      isAtEnd={() => isFocusedAt(ThreadListStore.dataSource().count() - 1)}
    />
  );
}
DownButton.displayName = 'DownButton';
DownButton.containerRequired = false;

export function UpButton() {
  return (
    <ThreadArrowButton
      direction="up"
      title={localized('Previous thread')}
      command="core:previous-item"
      isAtEnd={() => isFocusedAt(0)}
    />
  );
}
UpButton.displayName = 'UpButton';
UpButton.containerRequired = false;
