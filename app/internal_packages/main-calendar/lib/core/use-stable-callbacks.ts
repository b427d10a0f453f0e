import { useRef, useState } from 'react';

type Callbacks = Readonly<Record<string, (...args: any[]) => unknown>>;

/** The same functions each time, so that nothing below is drawn anew; they do what the last ones do. */
export function useStableCallbacks<All extends Callbacks>(callbacks: All): All {
  const latest = useRef(callbacks);
  latest.current = callbacks;
  const [stable] = useState(() => {
    const names = Object.keys(callbacks);
    return Object.fromEntries(
      names.map(name => [name, (...args: unknown[]) => latest.current[name]!(...args)]),
    );
  });
  return stable as All;
}
