import { Platform } from 'quenby-exports';

interface MetricGraphProps {
  /** Of the days, the oldest first. */
  readonly values: readonly number[];
  readonly loading: boolean;
}

const WIDTH = 100;
const HEIGHT = 10;
/** From the newest point to the corners of the diamond around it. */
const DIAMOND = 0.45;

export function MetricGraph({ values, loading }: MetricGraphProps) {
  const total = values.reduce((sum, value) => sum + value, 0);
  const grid = pointsOf(values).map(([x]) => `M${x} 0V${HEIGHT}`);
  return (
    <div className="metric-graph">
      <svg viewBox={`0 0 ${WIDTH} ${HEIGHT}`} preserveAspectRatio="none" aria-hidden="true">
        <path className="grid" d={grid.join('')} />
        {!loading && <polyline className="line" points={lineOf(values)} />}
      </svg>
      <div className="figure">{total.toLocaleString(Platform.systemLanguage)}</div>
    </div>
  );
}
MetricGraph.displayName = 'MetricGraph';

type Point = readonly [x: number, y: number];

function pointsOf(values: readonly number[]): readonly Point[] {
  const largest = Math.max(...values) || 1;
  return values.map((value, day) => [
    ((day + 1) * WIDTH) / values.length,
    ((largest - value) / largest) * HEIGHT,
  ]);
}

/** From the newest day, which a diamond marks, back to the oldest. */
export function lineOf(values: readonly number[]): string {
  const points = pointsOf(values).toReversed();
  const [x, y] = points[0]!;
  const [left, right] = [x - DIAMOND, x + DIAMOND];
  const [top, bottom] = [y - DIAMOND, y + DIAMOND];
  const diamond = [
    [left, y],
    [x, bottom],
    [right, y],
    [x, top],
    [left, y],
  ];
  return [...diamond, ...points].map(point => point.join()).join(' ');
}
