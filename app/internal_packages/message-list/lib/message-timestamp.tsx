import { memo, type MouseEventHandler } from 'react';
import { useWrittenDates } from 'quenby-component-kit';
import { DateUtils } from 'quenby-exports';

interface MessageTimestampProps {
  readonly date: Date;
  readonly isDetailed?: boolean;
  readonly className?: string;
  readonly onClick?: MouseEventHandler;
}

/** When a message was sent, in as many words as there is room for. */
function MessageTimestamp({ date, isDetailed, className, onClick }: MessageTimestampProps) {
  useWrittenDates();
  return (
    <div className={className} title={DateUtils.fullTimeString(date)} onClick={onClick}>
      <bdi>{isDetailed ? DateUtils.mediumTimeString(date) : DateUtils.shortTimeString(date)}</bdi>
    </div>
  );
}

const Memoized = memo(
  MessageTimestamp,
  (before, next) => before.date === next.date && before.isDetailed === next.isDetailed,
);

export default Object.assign(Memoized, { displayName: 'MessageTimestamp' });
