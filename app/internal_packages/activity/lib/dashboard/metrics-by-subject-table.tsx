import { localized } from 'quenby-exports';
import { percentage, type SubjectMetrics } from './metrics';

export function MetricsBySubjectTable({ data }: { readonly data: readonly SubjectMetrics[] }) {
  return (
    <table className="metrics-by-subject">
      <thead>
        <tr>
          <th>{localized('Subject Line')}</th>
          <th>{localized('Messages Sent')}</th>
          <th>{localized('Open Rate')}</th>
          <th>{localized('Link Click Rate')}</th>
          <th>{localized('Reply Rate')}</th>
        </tr>
      </thead>
      <tbody>
        {data.map(({ subject, count, opens, clicks, replies }) => (
          <tr key={subject}>
            <td title={subject}>{subject}</td>
            <td>{count}</td>
            {[opens, clicks, replies].map((times, index) => (
              <td key={index}>
                {times === 0 ? (
                  <span className="none">—</span>
                ) : (
                  `${percentage(times, count)}% (${times})`
                )}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
MetricsBySubjectTable.displayName = 'MetricsBySubjectTable';
