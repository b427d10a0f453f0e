/*
 * Holds the chosen timespan and draws the heading, the selector and the figures around it. The
 * selector reports only an id, which is turned into dates here and handed down, and that starts a
 * new count.
 */
import { AccountStore, localized } from 'quenby-exports';
import { ScrollRegion } from 'quenby-component-kit';
import { useState } from 'react';
import { RootWithTimespan } from './root-with-timespan';
import { TimespanSelector } from './timespan-selector';
import { DEFAULT_TIMESPAN_ID, timespanOf } from './timespans';

interface RootProps {
  readonly accountIds: readonly string[];
}

/** The Activity view: how much mail came and went, and what became of it. */
export function Root({ accountIds }: RootProps) {
  // Kept in state because the dates depend on the clock: worked out on each draw, they would be a
  // new object every time and the count would never settle.
  const [timespan, setTimespan] = useState(() => timespanOf(DEFAULT_TIMESPAN_ID));
  // An account that is not found leaves this line empty.
  const account =
    accountIds.length > 1
      ? localized('All Accounts')
      : AccountStore.accountForId(accountIds[0]!)?.label;
  return (
    <ScrollRegion className="activity-dashboard">
      <header>
        <div>
          <h1>{localized('Activity')}</h1>
          <div className="account">{account}</div>
        </div>
        <TimespanSelector timespan={timespan} onChange={id => setTimespan(timespanOf(id))} />
      </header>
      <RootWithTimespan accountIds={accountIds} timespan={timespan} />
    </ScrollRegion>
  );
}
Root.displayName = 'ActivityDashboardRoot';
