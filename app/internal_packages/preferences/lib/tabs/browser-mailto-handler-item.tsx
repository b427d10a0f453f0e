/*
 * Shows a button that registers this site with the browser for mailto links, and afterwards a hint
 * about the browser's own question.
 */
import { localized } from 'quenby-exports';
import { useState } from 'react';

/** In a browser: lets it open links to mail addresses here. */
export function BrowserMailtoHandlerItem() {
  const [hasAsked, setAsked] = useState(false);
  // The hook above must stay before this return, since React needs the same hooks on each render.
  if (!('registerProtocolHandler' in navigator)) return null;
  const ask = () => {
    try {
      // The browser puts the clicked link, encoded, in place of %s.
      navigator.registerProtocolHandler('mailto', `${window.location.origin}/?mailto=%s`);
    } catch (error) {
      console.warn('[quenby] The browser does not hand mail links over', error);
    }
    setAsked(true);
  };
  return (
    <div>
      <button className="btn btn-small" onClick={ask}>
        {localized('Use Quenby as default mail client')}
      </button>
      {hasAsked && (
        <div className="platform-note">
          {localized('If your browser asks, allow Quenby to open email links.')}
        </div>
      )}
    </div>
  );
}
BrowserMailtoHandlerItem.displayName = 'BrowserMailtoHandlerItem';
