import { useEffect, useMemo, useState } from 'react';

/** The seconds that are left, in a ring that empties. `expiration` is in milliseconds since 1970. */
export function Countdown({ expiration }: { readonly expiration: number }) {
  const [, setTicks] = useState(0);
  const duration = useMemo(() => Math.max(0, expiration - Date.now()), [expiration]);
  useEffect(() => {
    const tick = () => setTicks(ticks => ticks + 1);
    let repeating: ReturnType<typeof setInterval> | undefined;
    const first = setTimeout(() => {
      tick();
      repeating = setInterval(tick, 1000);
    }, expiration % 1000);
    return () => {
      clearTimeout(first);
      clearInterval(repeating);
    };
  }, [expiration]);

  // The moment of sending is a whole second, which can lie a little further away.
  const longest: number = AppEnv.config.get('core.sending.undoSend');
  const left = Math.min(longest, Math.max(0, expiration - Date.now()));
  return (
    // Read out, each second would tell of the whole notice again.
    <div className="countdown" aria-hidden>
      <div className="countdown-number">{Math.ceil(left / 1000)}</div>
      {left > 0 && (
        <svg width="30" height="30" viewBox="0 0 30 30">
          <circle cx="15" cy="15" r="14" style={{ animationDuration: `${duration}ms` }} />
        </svg>
      )}
    </div>
  );
}
