import { localized } from 'quenby-exports';
import { useEffect, useState } from 'react';
import { saveShortcut } from './custom-shortcuts';
import { textOfKeystrokes } from './keystroke-text';
import { useRecording } from './use-recording';

interface CommandKeybindingProps {
  readonly command: string;
  readonly label: string;
  readonly bindings: readonly string[];
  readonly readOnly: boolean;
}

/** A command with its shortcuts. Pressed, it takes the next keys as the new one. */
export function CommandKeybinding({ command, label, bindings, readOnly }: CommandKeybindingProps) {
  // The keymaps hear of the file a moment later.
  const [saved, setSaved] = useState<string | null>(null);
  useEffect(() => setSaved(null), [bindings]);
  const { recorded, begin, end, hear } = useRecording(async keystroke => {
    setSaved(keystroke);
    if (!(await saveShortcut(command, keystroke))) setSaved(null);
  });
  const shown = recorded || saved;
  const shortcuts =
    recorded === ''
      ? localized('Press the new keys')
      : textOfKeystrokes(shown ? [shown] : bindings);
  const content = (
    <>
      <span className="command">{label}</span>
      <span className="keystrokes">
        {/* Signs such as ⇧ would change places with the letter among Arabic or Hebrew. */}
        <bdi>{shortcuts}</bdi>
      </span>
    </>
  );
  if (readOnly) return <div className="shortcut">{content}</div>;
  return (
    <button
      className={recorded === null ? 'shortcut' : 'shortcut recording'}
      onClick={begin}
      onKeyDown={hear}
      onBlur={end}
    >
      {content}
    </button>
  );
}
CommandKeybinding.displayName = 'CommandKeybinding';
