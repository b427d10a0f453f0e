/** Where something lies in the content: 0 at its top, 1 at its end. */
export type ScrollbarTick = number | { readonly percent: number; readonly className?: string };

/** Marks on a scroll bar, such as the places where a word was found. */
export function ScrollbarTicks({ ticks }: { readonly ticks: readonly ScrollbarTick[] }) {
  return (
    <div className="scrollbar-ticks">
      {ticks.map((tick, index) => {
        const { percent, className } = typeof tick === 'number' ? { percent: tick } : tick;
        return (
          <div
            key={index}
            className={className ? `t ${className}` : 't'}
            style={{ top: `${percent * 100}%` }}
          />
        );
      })}
    </div>
  );
}
ScrollbarTicks.displayName = 'ScrollbarTicks';
