import type { CSSProperties } from 'react';
import { localized } from 'quenby-exports';

const MOST_LINES = 10;
const HEIGHT = 36;

/** The edges of the messages that lie folded on top of each other, and how many they are. */
export function bundleContent(count: number) {
  const lines = Math.min(count, MOST_LINES);
  const height = Math.round(HEIGHT / lines);
  const style = (index: number): CSSProperties => ({
    height: height * 2,
    top: -height * index,
  });
  return (
    <>
      <div className="num-messages">{localized('%@ older messages', count)}</div>
      <div className="msg-lines" style={{ height: height * lines }}>
        {Array.from({ length: lines }, (_, index) => (
          <div key={index} className="msg-line" style={style(index)} />
        ))}
      </div>
    </>
  );
}
