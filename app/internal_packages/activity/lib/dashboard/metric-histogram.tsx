interface MetricHistogramProps {
  readonly values: readonly number[];
  /** What the first and the last column stand for. */
  readonly left: string;
  readonly right: string;
  readonly loading: boolean;
}

/** The last column begins to grow this long after the first. */
const GROWS_OVER_MS = 800;

export function MetricHistogram({ values, left, right, loading }: MetricHistogramProps) {
  const largest = Math.max(...values) || 1;
  const delay = Math.round(GROWS_OVER_MS / values.length);
  return (
    <div className="metric-histogram">
      <div className="legend">
        <div>{left}</div>
        <div>{right}</div>
      </div>
      <div className="columns">
        {!loading &&
          values.map((value, index) => (
            <div
              key={index}
              style={{
                height: `${(100 * value) / largest}%`,
                animationDelay: `${index * delay}ms`,
              }}
            />
          ))}
      </div>
    </div>
  );
}
MetricHistogram.displayName = 'MetricHistogram';
