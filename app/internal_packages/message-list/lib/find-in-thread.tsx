import { KeyCommandsRegion, RetinaImg, useStores } from 'quenby-component-kit';
import {
  Actions,
  MessageStore,
  SearchableComponentStore,
  isComposing,
  localized,
  noteFocus,
} from 'quenby-exports';
import { useMemo, useRef, type KeyboardEvent, type MouseEvent } from 'react';
import { flushSync } from 'react-dom';

/** The bar above a conversation that searches it. It has no height until somebody asks for it. */
export function FindInThread() {
  const { searchTerm, globalIndex, resultsLength } = useStores([SearchableComponentStore], () =>
    SearchableComponentStore.getCurrentSearchData(),
  );
  const bar = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const giveFocusBack = useRef(() => {});
  const noteFormerFocus = () => {
    if (!bar.current!.contains(document.activeElement)) giveFocusBack.current = noteFocus();
  };
  const commands = useMemo(
    () =>
      commandsWith(() => {
        noteFormerFocus();
        field.current!.focus();
      }),
    [],
  );
  /** Whoever looks something up for an answer goes on writing, and the next letters must be no shortcuts. */
  const close = () => {
    if (bar.current!.contains(document.activeElement)) giveFocusBack.current();
    field.current!.blur();
    Actions.findInThread(null);
  };
  const focusBesideControls = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('.find-control')) field.current!.focus();
  };
  return (
    <KeyCommandsRegion
      ref={bar}
      className={searchTerm === null ? 'find-in-thread' : 'find-in-thread enabled'}
      globalHandlers={commands}
      onMouseDown={noteFormerFocus}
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
          onKeyDown={event => pressKey(event, close)}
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
      <FindButton label={localized('Close')} image="ic-findinthread-close.png" onClick={close} />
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
    <button
      className="btn btn-find-in-thread find-control"
      aria-label={label}
      // The focus stays in the field, or in the answer that somebody is writing.
      onMouseDown={event => event.preventDefault()}
      {...others}
    >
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

function pressKey(event: KeyboardEvent<HTMLInputElement>, close: () => void) {
  if (isComposing(event.nativeEvent)) return;
  if (event.key === 'Enter') {
    if (event.shiftKey) Actions.previousSearchResult();
    else Actions.nextSearchResult();
  } else if (event.key === 'Escape') {
    close();
  }
}
