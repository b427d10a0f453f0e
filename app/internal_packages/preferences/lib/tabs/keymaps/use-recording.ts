import { Platform } from 'quenby-exports';
import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent } from 'react';
import { keyAndModifiersForEvent } from './key-names';

const MODIFIERS = ['mod', 'meta', 'command', 'ctrl', 'alt', 'shift'];

/** As long as a keymap waits for the second key of a sequence, and a little more. */
const NEXT_KEY_MS = 2000;
/** For somebody who has begun by accident, and has no pointer to end it. */
const FIRST_KEY_MS = 8000;

/** Records a keystroke: one chord, or two keys after each other. Meanwhile no shortcut works. */
export function useRecording(onRecorded: (keystroke: string) => void) {
  const [chords, setChords] = useState<readonly string[] | null>(null);
  const isRecording = chords !== null;
  // The state changes a moment later. Until then what came of the keys may have taken the focus, which ends
  // the recording once more.
  const isOver = useRef(true);
  const end = () => {
    if (isOver.current) return;
    isOver.current = true;
    setChords(null);
    if (chords && chords.length > 0) onRecorded(chords.join(' '));
  };
  const endAfterPause = useEffectEvent(end);

  useEffect(() => {
    if (!isRecording) return undefined;
    AppEnv.keymaps.suspendAllKeymaps();
    return () => AppEnv.keymaps.resumeAllKeymaps();
  }, [isRecording]);
  useEffect(() => {
    if (!chords) return undefined;
    const isComplete = chords.length > 1 || chords[0]?.slice(0, -1).includes('+');
    const wait = isComplete ? 0 : chords.length > 0 ? NEXT_KEY_MS : FIRST_KEY_MS;
    const timer = setTimeout(() => endAfterPause(), wait);
    return () => clearTimeout(timer);
  }, [chords]);

  return {
    /** What has been pressed so far; null when nothing is recorded. */
    recorded: chords?.join(' ') ?? null,
    begin() {
      isOver.current = false;
      setChords([]);
    },
    end,
    hear(event: KeyboardEvent) {
      if (!chords) return;
      event.preventDefault();
      event.stopPropagation();
      const [key, modifiers] = keyAndModifiersForEvent(event);
      if (event.repeat || !key || MODIFIERS.includes(key)) return;
      if (key === 'esc' && modifiers.length === 0) {
        isOver.current = true;
        setChords(null);
        return;
      }
      const mod = Platform.hasMacKeys() ? 'meta' : 'ctrl';
      const names = modifiers.map(modifier => (modifier === mod ? 'mod' : modifier));
      setChords([...chords, [...names, key].join('+')]);
    },
  };
}
