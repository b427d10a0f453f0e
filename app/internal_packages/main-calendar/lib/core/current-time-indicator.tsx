import { useEffect, useState } from 'react';
import { dayStart, shareOfDay, unixOf } from './grid-days';

const MINUTE = 60_000;

interface CurrentTimeIndicatorProps {
  readonly visible: boolean;
  /** In pixels. */
  readonly gridHeight: number;
  readonly numColumns: number;
  /** -1 when today is not among the days. */
  readonly todayColumnIdx: number;
}

/** A line across the grid at the time that it is now. */
export function CurrentTimeIndicator(props: CurrentTimeIndicatorProps) {
  const { visible, gridHeight, numColumns, todayColumnIdx } = props;
  const [now, setNow] = useState(() => new Date());
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), MINUTE);
    return () => clearInterval(timer);
  }, []);
  const top = gridHeight * shareOfDay(unixOf(now), dayStart(now));
  const insetInlineStart = `${Math.round((todayColumnIdx * 100) / numColumns)}%`;
  return (
    <div className={`current-time-indicator ${visible ? 'visible' : ''}`} style={{ top }}>
      {todayColumnIdx !== -1 && <div className="dot" style={{ insetInlineStart }} />}
    </div>
  );
}
