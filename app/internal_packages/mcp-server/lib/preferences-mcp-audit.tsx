/*
 * Shows the logged tool calls as a table, newest first, with a button that clears them. React
 * subscribes through `onAuditLogChanged` and reads through `getAuditLog`, so the table is drawn
 * again when the log reports a change, and nothing is copied into state here.
 */
import { DateUtils, localized } from 'quenby-exports';
import { useSyncExternalStore } from 'react';
import { clearAuditLog, getAuditLog, onAuditLogChanged } from './audit-log';

/**
 * In characters. The cell's title still has everything that was logged.
 */
const SHOWN_PARAMS = 100;

/** What assistants have done: all since the program has started, and what they changed before. */
export function PreferencesMcpAudit() {
  // React compares what `getAuditLog` returns by identity, so it has to be the same array until
  // something changes. It is in order of time, oldest first: three entries are shown reversed with
  // the keys 3, 2 and 1, and a fourth gets key 4 while the others keep theirs, as long as none is
  // dropped.
  const entries = useSyncExternalStore(onAuditLogChanged, getAuditLog);
  return (
    <section className="settings-section mcp-audit">
      <header>
        <h6>{localized('Activity Log')}</h6>
        <button className="btn btn-small" onClick={clearAuditLog}>
          {localized('Clear Log')}
        </button>
      </header>
      {entries.length === 0 ? (
        <div className="no-entries">{localized('No tool calls recorded yet.')}</div>
      ) : (
        <div className="entries">
          <table>
            <thead>
              <tr>
                <th>{localized('Time')}</th>
                <th>{localized('Tool')}</th>
                <th>{localized('Parameters')}</th>
                <th>{localized('Result')}</th>
                <th>{localized('Duration')}</th>
              </tr>
            </thead>
            <tbody>
              {entries.toReversed().map((entry, index) => (
                <tr key={entries.length - index}>
                  <td title={DateUtils.fullTimeString(new Date(entry.timestamp))}>
                    {DateUtils.shortTimeString(new Date(entry.timestamp))}
                  </td>
                  <td>{entry.toolName}</td>
                  <td className="params" title={entry.params}>
                    {entry.params.slice(0, SHOWN_PARAMS)}
                  </td>
                  <td className="result" title={entry.resultSummary}>
                    {entry.resultSummary}
                  </td>
                  <td>{entry.durationMs}ms</td>
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
    </section>
  );
}
PreferencesMcpAudit.displayName = 'PreferencesMcpAudit';
