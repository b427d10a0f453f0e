/*
 * A button that copies its text and shows "Copied!" in place of its icon for two seconds. A click
 * raises a counter, and the counter starts the timer that sets it back.
 */
import { Platform, localized } from 'quenby-exports';
import { RetinaImg } from 'quenby-component-kit';
import { useEffect, useState } from 'react';

const SHOWN_MS = 2000;

interface CopyButtonProps {
  readonly text: string;
}

/** Puts a text on the clipboard, and says so for a moment. */
export function CopyButton({ text }: CopyButtonProps) {
  // A count and not a flag: a second click makes 1 into 2, which runs the effect again and
  // restarts the two seconds.
  const [copies, setCopies] = useState(0);
  useEffect(() => {
    if (copies === 0) return undefined;
    const timer = setTimeout(() => setCopies(0), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [copies]);
  const copy = () => {
    Platform.clipboardBridge.writeText(text).catch(() => {});
    setCopies(copies + 1);
  };
  return (
    <button className="btn btn-small" title={localized('Copy to clipboard')} onClick={copy}>
      {copies > 0 ? (
        localized('Copied!')
      ) : (
        <RetinaImg name="icon-copytoclipboard.png" mode={RetinaImg.Mode.ContentIsMask} />
      )}
    </button>
  );
}
