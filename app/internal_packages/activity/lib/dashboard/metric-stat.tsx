import { Platform } from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';

interface MetricStatProps {
  readonly value: number;
  readonly units: string;
  readonly name: 'read-receipts' | 'link-tracking' | 'replies';
  readonly loading: boolean;
}

export function MetricStat({ value, units, name, loading }: MetricStatProps) {
  return (
    <div className={`metric-stat ${name}${loading ? ' loading' : ''}`}>
      <RetinaImg name={`metric-background-${name}.png`} mode={RetinaImg.Mode.ContentIsMask} />
      <div className="figure">
        {value.toLocaleString(Platform.systemLanguage)}
        <span className="units">{units}</span>
      </div>
    </div>
  );
}
MetricStat.displayName = 'MetricStat';
