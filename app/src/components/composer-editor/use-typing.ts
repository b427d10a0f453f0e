import { useEffect, useMemo, useRef, useState, type KeyboardEvent } from 'react';

const PAUSE_MS = 1500;

const NAVIGATION_KEYS = new Set(
  'Home End ArrowLeft ArrowRight ArrowUp ArrowDown PageUp PageDown'.split(' '),
);

/** Whether somebody is typing. Words that are not finished yet need no marks of the spell checker. */
export function useTyping() {
  const [current, setTyping] = useState(false);
  const timers = useRef<{ frame?: number; pause?: ReturnType<typeof setTimeout> }>({});

  useEffect(() => {
    const running = timers.current;
    return () => {
      cancelAnimationFrame(running.frame ?? 0);
      clearTimeout(running.pause);
    };
  }, []);

  const note = useMemo(
    () =>
      ({ key }: KeyboardEvent) => {
        if (NAVIGATION_KEYS.has(key)) return;
        timers.current.frame ??= requestAnimationFrame(() => setTyping(true));
        clearTimeout(timers.current.pause);
        timers.current.pause = setTimeout(() => {
          timers.current = {};
          setTyping(false);
        }, PAUSE_MS);
      },
    [],
  );
  return { current, note };
}
