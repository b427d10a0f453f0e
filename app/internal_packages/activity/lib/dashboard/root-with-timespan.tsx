/*
 * Draws the body of the dashboard for some accounts and one timespan. A hook supplies the figures,
 * which go down to the graphs, the percentages and the table of subjects, together with a flag
 * that says whether they are still being counted. The button for raw data starts an export of the
 * same accounts and timespan. That export runs apart from the counting and has its own means of
 * being stopped.
 */
import { Actions, Platform, localized, localizedReactFragment, openHelp } from 'quenby-exports';
import { useEffect, useRef } from 'react';
import { exportReport } from './export-report';
import { LoadingCover } from './loading-cover';
import { MetricContainer } from './metric-container';
import { MetricGraph } from './metric-graph';
import { MetricHistogram } from './metric-histogram';
import { MetricStat } from './metric-stat';
import { MetricsBySubjectTable } from './metrics-by-subject-table';
import type { Timespan } from './timespans';
import { useMetrics } from './use-metrics';
import { LowUsageNote } from './low-usage-note';

/**
 * Pass the same array and the same timespan object for as long as nothing has changed. The figures
 * are tied to these very objects, so a fresh copy on each draw would start the count again every
 * time.
 */
interface RootWithTimespanProps {
  readonly accountIds: readonly string[];
  readonly timespan: Timespan;
}

/** Whoever tracks less than this learns that the figures do not speak for all mail. */
const MUCH_USAGE_PERCENT = 75;

export function RootWithTimespan({ accountIds, timespan }: RootWithTimespanProps) {
  // There are figures at all times: they are zeros while the count runs and after it has failed,
  // so nothing below has to check for their absence.
  const { loading, metrics, problem } = useMetrics(accountIds, timespan);
  // Made anew on each draw, so a press exports the accounts and the timespan that are on screen at
  // that moment.
  const startExport = useExport(accountIds, timespan);
  // The percentage brings up the note on low usage at 74 but not at 75, and only after loading,
  // because the zeros of the waiting time would bring it up for everybody. The list is empty when
  // no subject began two tracked conversations, and then a hint takes the place of the table.
  const { percentUsingTracking, metricsBySubjectLine } = metrics;
  return (
    <div className="activity-sections">
      <LoadingCover active={loading} />
      {problem !== undefined && (
        <div className="activity-note warning">
          {localized('Your activity could not be counted: %@', problem)}
        </div>
      )}

      <h2>{localized('Mailbox Summary')}</h2>
      <div className="metrics">
        <MetricContainer name={localized('Messages Received')}>
          <MetricGraph values={metrics.receivedByDay} loading={loading} />
        </MetricContainer>
        <MetricContainer name={localized('Messages Sent')}>
          <MetricGraph values={metrics.sentByDay} loading={loading} />
        </MetricContainer>
        <MetricContainer name={localized('Messages Time of Day')}>
          <MetricHistogram
            values={metrics.receivedTimeOfDay}
            left="12AM"
            right="11PM"
            loading={loading}
          />
        </MetricContainer>
      </div>

      <h2>{localized('Read Receipts and Link Tracking')}</h2>
      {!loading && percentUsingTracking < MUCH_USAGE_PERCENT && (
        <LowUsageNote percent={percentUsingTracking} />
      )}
      <div className="metrics">
        <MetricContainer name={localized('Of your emails are opened')}>
          <MetricStat
            value={metrics.percentOpened}
            units="%"
            name="read-receipts"
            loading={loading}
          />
        </MetricContainer>
        <MetricContainer name={localized('Of recipients click a link')}>
          <MetricStat
            value={metrics.percentLinkClicked}
            units="%"
            name="link-tracking"
            loading={loading}
          />
        </MetricContainer>
        <MetricContainer name={localized('Of threads you start get a reply')}>
          <MetricStat value={metrics.percentReplied} units="%" name="replies" loading={loading} />
        </MetricContainer>
      </div>

      <h2>{localized('Best Templates and Subject Lines')}</h2>
      {metricsBySubjectLine.length > 0 ? (
        <MetricsBySubjectTable data={metricsBySubjectLine} />
      ) : (
        <div className="activity-note">
          {localizedReactFragment(
            'Send more than one message using the same %@ or subject line to compare open rates and reply rates.',
            <TemplateLink key="template" />,
          )}
        </div>
      )}

      <div className="activity-buttons">
        <button className="btn" onClick={() => openHelp('activity')}>
          {localized('Learn More')}
        </button>
        <button className="btn" onClick={startExport}>
          {localized('Export Raw Data')}
        </button>
      </div>
    </div>
  );
}
RootWithTimespan.displayName = 'ActivityDashboardRootWithTimespan';

/**
 * In a browser the word stands there plainly; elsewhere it is a link that opens the templates.
 */
function TemplateLink() {
  const word = localized('template');
  if (Platform.isBrowser()) return word;
  return <a onClick={() => Actions.showTemplates()}>{word}</a>;
}

/** An export ends with the dashboard, but not when the person looks at another timespan. */
function useExport(accountIds: readonly string[], timespan: Timespan): () => void {
  // Kept in a ref because a change of the controller needs no redraw.
  const stop = useRef<AbortController | null>(null);
  // An aborted controller cannot be used again, so each mount makes its own here instead of
  // sharing one made while drawing.
  useEffect(() => {
    const controller = new AbortController();
    stop.current = controller;
    // With the empty dependency list this runs only when the dashboard goes away. If the timespan
    // were listed, choosing another one would abort an export under way.
    return () => controller.abort();
  }, []);
  // The ref is filled by the time anybody can press the button, as effects run after mounting. All
  // exports started from one mount share its signal, so closing the dashboard stops them together.
  return () => void exportReport({ accountIds, ...timespan }, stop.current!.signal);
}
