/*
 * Turns the scroll position into a row index and shows when that row last received a message.
 */
import { DateUtils, localized } from 'quenby-exports';
import { memo } from 'react';
import { ThreadListStore } from './thread-list-store';

interface ScrollTooltipProps {
  readonly viewportCenter: number;
  readonly totalHeight: number;
}

/** Tells how far back one has scrolled, while the scroll bar is dragged. */
export function ThreadListScrollTooltip({ viewportCenter, totalHeight }: ScrollTooltipProps) {
  const count = ThreadListStore.dataSource().count();
  // With 200 rows over a height of 8000, a centre at 4000 gives row 100. Small moves within one
  // row give the same index, and the memo skips them.
  return <TimeOfRow index={Math.floor((count / totalHeight) * viewportCenter)} />;
}
ThreadListScrollTooltip.displayName = 'ThreadListScrollTooltip';

const TimeOfRow = memo(function TimeOfRow({ index }: { readonly index: number }) {
  const date = ThreadListStore.dataSource().get(index)?.lastMessageReceivedTimestamp;
  return (
    <div className="scroll-tooltip" dir="auto">
      {date ? DateUtils.shortTimeString(date) : localized('Loading...')}
    </div>
  );
});
