/*
 * Offers events that match the typed text and tells the rest of the app which one was chosen. The
 * text goes through useSuggestions, which waits, searches and returns a list; the keys move a
 * highlight over that list, and Enter or a press chooses. Choosing empties and leaves the field,
 * then calls Actions.focusCalendarEvent. Whether the list is open is kept apart from its contents,
 * since losing the focus hides it with a delay while the text stays.
 */
import { BindGlobalCommands, RetinaImg } from 'quenby-component-kit';
import { Actions, calcColor, isComposing, localized, type EventOccurrence } from 'quenby-exports';
import { useEffect, useRef, useState, type KeyboardEvent, type MouseEvent } from 'react';
import { searchEvents, timeOfSuggestion } from './search-events';

/**
 * Each change of the text starts this wait again, so "an" and "ann" typed quickly lead to one
 * search, for "ann".
 */
const PAUSE_IN_TYPING_MS = 300;
/** So that a press on a suggestion still finds the list. */
const HIDES_AFTER_MS = 150;
/**
 * The id of the list. Its rows add their index, and the field names the highlighted row by the
 * same id for screen readers.
 */
const LIST = 'event-search-suggestions';

/** Finds events by their texts, and leads to the chosen one. */
export function EventSearchBar() {
  const field = useRef<HTMLInputElement>(null);
  const [text, setText] = useState('');
  const { suggestions, isLoading } = useSuggestions(text);
  const [highlighted, highlight] = useState(0);
  const [isOpen, setOpen] = useState(false);
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined);
  // New results highlight their first row, or -1 for none. While a search runs the old array is
  // kept, so the highlight isn't reset by the loading state.
  useEffect(() => highlight(suggestions.length > 0 ? 0 : -1), [suggestions]);
  // Otherwise the timer could fire after the bar is gone.
  useEffect(() => () => clearTimeout(hiding.current), []);

  const show = () => {
    // When the focus comes back within the delay, the pending timer would close the list again.
    clearTimeout(hiding.current);
    setOpen(true);
  };
  const hide = () => {
    hiding.current = setTimeout(() => setOpen(false), HIDES_AFTER_MS);
  };
  const clear = () => {
    setText('');
    field.current!.focus();
  };
  const choose = (event: EventOccurrence) => {
    setText('');
    setOpen(false);
    // The next key is for the calendar.
    field.current!.blur();
    Actions.focusCalendarEvent(event);
  };
  const pressKey = (event: KeyboardEvent) => {
    // While an input method composes a word, Enter and the arrows belong to it and must not choose
    // an event.
    if (isComposing(event.nativeEvent)) return;
    // Undefined when the highlight is -1. Enter then does nothing here and goes on to others.
    const chosen = suggestions[highlighted];
    // Comes before the check for an empty list, so that Escape clears the text even when nothing
    // was found.
    if (event.key === 'Escape') clear();
    else if (suggestions.length === 0) return;
    else if (event.key === 'ArrowDown')
      highlight(Math.min(highlighted + 1, suggestions.length - 1));
    else if (event.key === 'ArrowUp') highlight(Math.max(highlighted - 1, 0));
    else if (event.key === 'Enter' && chosen) choose(chosen);
    else return;
    // Reached only by keys that were used here. The caret would otherwise move with the arrows,
    // and handlers further up would act on the same key.
    event.preventDefault();
    event.stopPropagation();
  };

  const isListShown = isOpen && suggestions.length > 0;
  return (
    <div className="event-search-bar">
      <BindGlobalCommands commands={{ 'core:focus-search': () => field.current!.focus() }} />
      <RetinaImg
        name={isLoading ? 'inline-loading-spinner.gif' : 'searchloupe.png'}
        mode={RetinaImg.Mode.ContentIsMask}
        onClick={() => field.current!.focus()}
      />
      <input
        ref={field}
        type="text"
        value={text}
        placeholder={isOpen ? '' : localized('Search events')}
        role="combobox"
        aria-label={localized('Search events')}
        aria-autocomplete="list"
        aria-expanded={isListShown}
        aria-controls={LIST}
        aria-activedescendant={isListShown ? `${LIST}-${highlighted}` : undefined}
        onChange={event => {
          setText(event.target.value);
          // The rows still shown belong to the earlier text. Without a highlight, a quick Enter
          // can't choose one of them by mistake.
          highlight(-1);
          show();
        }}
        onFocus={show}
        onBlur={hide}
        onKeyDown={pressKey}
      />
      {isOpen && text && (
        <RetinaImg
          className="clear"
          name="searchclear.png"
          mode={RetinaImg.Mode.ContentIsMask}
          onMouseDown={withoutFocus(clear)}
        />
      )}
      {isListShown && (
        <div id={LIST} className="event-suggestions" role="listbox">
          {suggestions.map((event, index) => (
            <Suggestion
              key={event.id}
              id={`${LIST}-${index}`}
              event={event}
              color={calcColor(event.calendarId)}
              isHighlighted={index === highlighted}
              onChoose={() => choose(event)}
            />
          ))}
        </div>
      )}
    </div>
  );
}
EventSearchBar.displayName = 'EventSearchBar';

/** The field keeps the focus. */
const withoutFocus = (act: () => void) => (event: MouseEvent) => {
  // Preventing the default of mousedown keeps the browser from moving the focus. The action runs
  // on the press, without waiting for the click.
  event.preventDefault();
  act();
};

interface SuggestionProps {
  readonly id: string;
  readonly event: EventOccurrence;
  readonly color: string;
  readonly isHighlighted: boolean;
  readonly onChoose: () => void;
}

function Suggestion({ id, event, color, isHighlighted, onChoose }: SuggestionProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Scrolls only as far as needed, and not at all if the row is already visible.
    if (isHighlighted) row.current!.scrollIntoView({ block: 'nearest' });
  }, [isHighlighted]);
  return (
    <div
      ref={row}
      id={id}
      className={isHighlighted ? 'event-suggestion highlighted' : 'event-suggestion'}
      role="option"
      aria-selected={isHighlighted}
      onMouseDown={withoutFocus(onChoose)}
    >
      <span className="calendar-color" style={{ backgroundColor: color }} />
      <div className="texts">
        <div className="title">{event.title || localized('(No title)')}</div>
        <div className="time">{timeOfSuggestion(event)}</div>
        {event.location && <div className="location">{event.location}</div>}
      </div>
    </div>
  );
}

interface Suggestions {
  readonly suggestions: readonly EventOccurrence[];
  readonly isLoading: boolean;
}

/**
 * One shared object: setting it again while it is already the state makes React skip the draw.
 */
const NONE: Suggestions = { suggestions: [], isLoading: false };

/** Searches when the person pauses. What belongs to an earlier text never shows up late. */
function useSuggestions(text: string): Suggestions {
  const [found, setFound] = useState(NONE);
  useEffect(() => {
    // A single letter isn't searched. Going back to one also removes the results at once, without
    // the pause.
    if (text.length <= 1) {
      setFound(NONE);
      return undefined;
    }
    let isLatest = true;
    const search = async () => {
      // A failed search counts as one without results, so the spinner stops as well.
      const suggestions = await searchEvents(text).catch(error => {
        console.error('Event search error:', error);
        return [];
      });
      if (isLatest) setFound({ suggestions, isLoading: false });
    };
    // Earlier results stay until the new ones arrive, so the list doesn't flicker while typing.
    setFound(({ suggestions }) => ({ suggestions, isLoading: true }));
    const timer = setTimeout(search, PAUSE_IN_TYPING_MS);
    return () => {
      // The timer can only stop a search that hasn't begun. For one already running, this flag
      // makes its result be dropped.
      isLatest = false;
      clearTimeout(timer);
    };
  }, [text]);
  return found;
}
