import { localized, openHelp } from 'quenby-exports';
import { TokenSuggestionsForEmpty, type Suggestion } from './search-bar-util';

export interface SuggestionListProps {
  readonly id: string;
  /** By them the search field tells screen readers which one is selected. */
  readonly idOfOption: (index: number) => string;
  readonly suggestions: readonly Suggestion[];
  readonly selectedIndex: number;
  readonly onChoose: (suggestion: Suggestion) => void;
}

/** What may complete a search. Nothing in it takes the focus from the search field. */
export function SuggestionList(props: SuggestionListProps) {
  const { id, idOfOption, suggestions, selectedIndex, onChoose } = props;
  return (
    <div className="search-suggestions" onMouseDown={event => event.preventDefault()}>
      <div id={id} role="listbox" aria-label={localized('Suggestions')}>
        {suggestions.map((suggestion, index) => (
          <div
            key={index}
            id={idOfOption(index)}
            role="option"
            aria-selected={index === selectedIndex}
            className={index === selectedIndex ? 'suggestion selected' : 'suggestion'}
            onMouseDown={() => onChoose(suggestion)}
          >
            {suggestion.token && (
              <>
                <span className="suggestion-token" dir="ltr">
                  {suggestion.token}:
                </span>{' '}
              </>
            )}
            {suggestion.description}
          </div>
        ))}
      </div>
      {suggestions === TokenSuggestionsForEmpty && (
        <div className="search-tip">
          {localized('Pro tip: Combine search terms with AND and OR to create complex queries.')}{' '}
          <a onMouseDown={() => openHelp('search')}>{localized('Learn more')} &gt;</a>
        </div>
      )}
    </div>
  );
}
