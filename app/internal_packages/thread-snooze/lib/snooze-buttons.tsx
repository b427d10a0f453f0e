import {
  Actions,
  FocusedPerspectiveStore,
  localized,
  useTopSheetCheck,
  type Thread,
} from 'quenby-exports';
import {
  BindGlobalCommands,
  RetinaImg,
  RovingTabIndexToolbar,
  useStores,
} from 'quenby-component-kit';
import { useRef, type MouseEvent } from 'react';
import { SnoozePopover } from './snooze-popover';

interface SnoozeButtonProps {
  readonly threads: readonly Thread[];
  /** Where the popover opens. */
  readonly direction?: 'down' | 'left';
  readonly className?: string;
  readonly shouldRenderIconImg?: boolean;
  /** What the popover points at, if not the button. */
  readonly getBoundingClientRect?: (button: HTMLElement) => DOMRect;
}

function SnoozeButton({
  threads,
  direction = 'down',
  className = 'btn btn-toolbar',
  shouldRenderIconImg = true,
  getBoundingClientRect = button => button.getBoundingClientRect(),
}: SnoozeButtonProps) {
  const open = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation();
    const originRect = getBoundingClientRect(event.currentTarget);
    Actions.openPopover(<SnoozePopover threads={threads} />, { originRect, direction });
  };
  return (
    <button
      className={`snooze-button ${className}`}
      tabIndex={-1}
      title={localized('Snooze')}
      aria-label={localized('Snooze')}
      onClick={open}
    >
      {shouldRenderIconImg && (
        <RetinaImg name="toolbar-snooze.png" mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
      )}
    </button>
  );
}

/** Elsewhere there is nothing to come back to. */
const useIsInInbox = () =>
  useStores([FocusedPerspectiveStore], () => FocusedPerspectiveStore.current().isInbox());

export function ToolbarSnooze({ items }: { readonly items: readonly Thread[] }) {
  const isOnTop = useTopSheetCheck();
  const group = useRef<HTMLSpanElement>(null);
  if (!useIsInInbox() || items.length === 0) return <span />;
  const press = () => {
    if (isOnTop()) group.current!.querySelector('button')!.click();
  };
  return (
    <BindGlobalCommands commands={{ 'core:snooze-item': press }}>
      <span ref={group} className="toolbar-snooze">
        <RovingTabIndexToolbar className="button-group" label={localized('Snooze')}>
          <SnoozeButton threads={items} />
        </RovingTabIndexToolbar>
      </span>
    </BindGlobalCommands>
  );
}
ToolbarSnooze.displayName = 'ToolbarSnooze';
ToolbarSnooze.containerRequired = false;

export function QuickActionSnooze({ thread }: { readonly thread: Thread }) {
  if (!useIsInInbox()) return <span />;
  return (
    <SnoozeButton
      threads={[thread]}
      direction="left"
      className="btn action action-snooze"
      shouldRenderIconImg={false}
      getBoundingClientRect={besideActions}
    />
  );
}
QuickActionSnooze.displayName = 'QuickActionSnooze';
QuickActionSnooze.containerRequired = false;

function besideActions(button: HTMLElement): DOMRect {
  const { left, top, right, bottom, width, height } = button.parentElement!.getBoundingClientRect();
  return { left: left + 5, top, right, bottom, width, height } as DOMRect;
}
