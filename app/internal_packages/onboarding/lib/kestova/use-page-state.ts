import { useEffect, useRef, useState } from 'react';

/** State whose changes are dropped once the page is gone, while the work behind it goes on. */
export function usePageState<State extends object>(
  initial: State,
): [State, (changes: Partial<State>) => void] {
  const [state, setState] = useState(initial);
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  const change = (changes: Partial<State>) => {
    if (isShown.current) setState(before => ({ ...before, ...changes }));
  };
  return [state, change];
}
