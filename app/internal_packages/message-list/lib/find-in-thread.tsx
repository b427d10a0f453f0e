import { KeyCommandsRegion, RetinaImg, useStores } from 'quenby-component-kit';
import { Actions, MessageStore, SearchableComponentStore, localized } from 'quenby-exports';
import { useMemo, useRef, type KeyboardEvent, type MouseEvent } from 'react';
import { flushSync } from 'react-dom';

/** The bar above a conversation that searches it. It has no height until somebody asks for it. */
export function FindInThread() {
  const { searchTerm, globalIndex, resultsLength } = useStores([SearchableComponentStore], () =>
    SearchableComponentStore.getCurrentSearchData(),
  );
  const field = useRef<HTMLInputElement>(null);
  const commands = useMemo(() => commandsWith(() => field.current!.focus()), []);
  const focusBesideControls = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('.find-control')) field.current!.focus();
  };
  return (
    <KeyCommandsRegion
      className={searchTerm === null ? 'find-in-thread' : 'find-in-thread enabled'}
      globalHandlers={commands}
      onClick={focusBesideControls}
    >
      <div className="find-field find-control">
        <input
          ref={field}
          type="text"
          placeholder={localized('Find in thread')}
          aria-label={localized('Find in thread')}
          value={searchTerm ?? ''}
          onChange={event => Actions.findInThread(event.target.value)}
          onKeyDown={pressKey}
        />
        <div className="find-progress">
          {globalIndex !== null && localized('%1$@ of %2$@', globalIndex + 1, resultsLength)}
        </div>
      </div>
      <FindButton
        label={localized('Previous result')}
        image="ic-findinthread-previous.png"
        disabled={resultsLength === 0}
        onClick={() => Actions.previousSearchResult()}
      />
      <FindButton
        label={localized('Next result')}
        image="ic-findinthread-next.png"
        disabled={resultsLength === 0}
        onClick={() => Actions.nextSearchResult()}
      />
      <FindButton
        label={localized('Close')}
        image="ic-findinthread-close.png"
        onClick={() => Actions.findInThread(null)}
      />
    </KeyCommandsRegion>
  );
}
FindInThread.displayName = 'FindInThread';

interface FindButtonProps {
  readonly label: string;
  readonly image: string;
  readonly disabled?: boolean;
  readonly onClick: () => void;
}

function FindButton({ label, image, ...others }: FindButtonProps) {
  return (
    <button className="btn btn-find-in-thread find-control" aria-label={label} {...others}>
      <RetinaImg name={image} mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
    </button>
  );
}

/** The store does nothing when there is nothing to go on to. */
function commandsWith(focusField: () => void) {
  return {
    'core:find-in-thread': () => {
      if (SearchableComponentStore.searchTerm === null) {
        // Only a field that is drawn can take the focus, and the messages take longer to open.
        flushSync(() => Actions.findInThread(''));
        if (MessageStore.hasCollapsedItems()) Actions.toggleAllMessagesExpanded();
      }
      focusField();
    },
    'core:find-in-thread-next': () => Actions.nextSearchResult(),
    'core:find-in-thread-previous': () => Actions.previousSearchResult(),
  };
}

function pressKey(event: KeyboardEvent<HTMLInputElement>) {
  if (event.nativeEvent.isComposing) return;
  if (event.key === 'Enter') {
    if (event.shiftKey) Actions.previousSearchResult();
    else Actions.nextSearchResult();
  } else if (event.key === 'Escape') {
    Actions.findInThread(null);
    event.currentTarget.blur();
  }
}
