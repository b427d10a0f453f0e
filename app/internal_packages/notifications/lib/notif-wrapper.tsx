import { InjectedComponentSet } from 'quenby-component-kit';
import { useLayoutEffect, useRef } from 'react';
import { keepHighestMarked } from './highest-priority';

/** Shows the most urgent of all notices that have something to say. */
export function NotifWrapper() {
  const bar = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => keepHighestMarked(bar.current!), []);
  return (
    <div className="notice-bar" role="status" ref={bar}>
      <InjectedComponentSet
        className="notifications"
        direction="column"
        height=""
        containersRequired={false}
        matching={{ role: 'RootSidebar:Notifications' }}
      />
    </div>
  );
}
NotifWrapper.displayName = 'NotifWrapper';
NotifWrapper.containerRequired = false;
