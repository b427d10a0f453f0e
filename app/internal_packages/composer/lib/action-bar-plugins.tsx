/*
 * Draws the buttons that packages register for the composer, under a cover until the class
 * "loaded" is set. The registry is asked at the first render and then listened to, so packages
 * that register later are noticed too.
 */
import { InjectedComponentSet } from 'quenby-component-kit';
import { ComponentRegistry } from 'quenby-exports';
import { useEffect, useState } from 'react';
import type { DraftProps, IsValidDraft } from './draft-props';

const ACTION_BUTTONS = { role: 'Composer:ActionButton' };

/** What packages add beside the send button. They appear together, when they have been drawn. */
export function ActionBarPlugins({
  draft,
  session,
  isValidDraft,
}: DraftProps & { readonly isValidDraft: IsValidDraft }) {
  // Passed as a function, so it runs for the first render only. With plugins already there, the
  // class is set from the start.
  const [pluginsLoaded, setLoaded] = useState(hasPlugins);
  useEffect(
    () =>
      ComponentRegistry.listen(() => {
        if (!hasPlugins()) return;
        // Waits two frames, so that the buttons can be drawn before the class changes, and asks
        // again because the registry may have changed by then.
        requestAnimationFrame(() => requestAnimationFrame(() => setLoaded(hasPlugins())));
      }),
    [],
  );
  const { threadId, headerMessageId } = draft;
  return (
    <span
      className={pluginsLoaded ? 'action-bar-animation-wrap loaded' : 'action-bar-animation-wrap'}
    >
      <div className="action-bar-cover" />
      <InjectedComponentSet
        className="composer-action-bar-plugins"
        matching={ACTION_BUTTONS}
        deferred
        exposedProps={{ draft, threadId, headerMessageId, session, isValidDraft }}
      />
    </span>
  );
}
ActionBarPlugins.displayName = 'ActionBarPlugins';

function hasPlugins(): boolean {
  return ComponentRegistry.findComponentsMatching(ACTION_BUTTONS).length > 0;
}
