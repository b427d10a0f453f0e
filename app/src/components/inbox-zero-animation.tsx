/*
 * Draws a message and an iframe whose page is picked from a fixed list by the local day. A
 * ResizeObserver keeps the width of the outer element in state, and a narrow one shrinks the whole
 * wrapper.
 */
import { useEffect, useRef, useState } from 'react';

const INBOX_ZERO_ANIMATIONS = ['gem', 'oasis', 'tron', 'airstrip', 'galaxy'] as const;

const DAY_MS = 8.64e7;
const MINUTE_MS = 60_000;
/** From this width on the style sheet's own size fits. */
const WIDE = 600;

/** The reward for an empty inbox: another picture each day. */
export function InboxZeroAnimation({ message }: { readonly message: string }) {
  const element = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width: next } = entry!.contentRect;
      // Put off to the next frame, so that the new size is not applied while the observer is still
      // delivering.
      requestAnimationFrame(() => setWidth(next));
    });
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, []);
  const name = animationOfDay();
  // Zero means not measured yet, so nothing is scaled then. A width of 500 gives scale(0.6).
  const isNarrow = width > 0 && width <= WIDE;
  return (
    <div className="inbox-zero-animation" ref={element}>
      <div
        className="animation-wrapper"
        style={isNarrow ? { transform: `scale(${(width + 100) / 1000})` } : undefined}
      >
        <iframe
          title="animation"
          src={`animations/inbox-zero/${name}/${name}.html`}
          width={600}
          height={500}
          frameBorder="0"
        />
        <div className="message">{message}</div>
      </div>
    </div>
  );
}

export function animationOfDay(now = new Date()): string {
  // The offset is UTC minus local time in minutes, so the day turns at local midnight. 1 January
  // 2024 is day 19723, and 19723 % 5 = 3 gives 'airstrip'.
  const localTime = now.getTime() - now.getTimezoneOffset() * MINUTE_MS;
  return INBOX_ZERO_ANIMATIONS[Math.floor(localTime / DAY_MS) % INBOX_ZERO_ANIMATIONS.length]!;
}
