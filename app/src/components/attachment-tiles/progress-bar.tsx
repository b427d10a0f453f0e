import type { Download } from './tile-props';

/** As wide as the track: a full bar would look finished. */
const MOST_PERCENT = 97.5;

export function ProgressBar({ download }: { readonly download?: Download | null }) {
  if (download?.state !== 'downloading') return <span />;
  const width = `${Math.min(MOST_PERCENT, download.percent ?? 0)}%`;
  return (
    <span className="progress-bar-wrap state-downloading">
      <span className="progress-background" />
      <span className="progress-foreground" style={{ width }} />
    </span>
  );
}
