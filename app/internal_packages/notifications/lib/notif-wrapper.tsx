import { InjectedComponentSet } from 'quenby-component-kit';
import { useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { keepHighestMarked } from './highest-priority';

/** Shows the most urgent of all notices that have something to say. */
export function NotifWrapper() {
  const bar = useRef<HTMLDivElement>(null);
  const [spoken, speak] = useState('');
  useLayoutEffect(() => keepHighestMarked(bar.current!, speak), []);
  return (
    <div className="notice-bar" ref={bar}>
      <InjectedComponentSet
        className="notifications"
        direction="column"
        height=""
        containersRequired={false}
        matching={{ role: 'RootSidebar:Notifications' }}
      />
      {createPortal(
        // Beside the sidebar: that is new to screen readers each time that a conversation is closed.
        <div className="visually-hidden" role="status">
          {spoken}
        </div>,
        document.body,
      )}
    </div>
  );
}
NotifWrapper.displayName = 'NotifWrapper';
NotifWrapper.containerRequired = false;
