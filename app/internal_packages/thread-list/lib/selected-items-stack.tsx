import { localized } from 'quenby-exports';
import { ThreadListStore } from './thread-list-store';
import { useSelectionCount } from './use-selection-count';

const MOST_CARDS = 5;

/** In place of a conversation, while several are selected. */
export function SelectedItemsStack() {
  const count = useSelectionCount();
  if (count < 2) return null;
  const cards = Array.from({ length: Math.min(MOST_CARDS, count) }, (_card, index) => index);
  return (
    <div className="selected-items-stack">
      <div className="selected-items-stack-content">
        <div className="stack">
          {cards.map(index => (
            <div key={index} className="card" style={placeOf(index, cards.length)} />
          ))}
        </div>
        <div className="count-info">
          <div className="count">{count}</div>
          <div className="count-message">{localized('Selected Messages')}</div>
          <button
            className="btn clear-selection"
            onClick={() => ThreadListStore.dataSource().selection.clear()}
          >
            {localized('Clear Selection')}
          </button>
        </div>
      </div>
    </div>
  );
}
SelectedItemsStack.displayName = 'SelectedItemsStack';
SelectedItemsStack.containerRequired = false;

/** As if somebody had put them down one by one. */
function placeOf(index: number, count: number) {
  const angle = index * 0.9 + (index === 1 ? 0.5 : 0);
  const offset = index === count - 1 ? 'translate(2px, 3px) ' : '';
  return { zIndex: count - index, transform: `${offset}rotate(${angle}deg)` };
}
