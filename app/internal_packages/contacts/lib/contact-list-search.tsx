import { RetinaImg, useStores } from 'quenby-component-kit';
import { localized } from 'quenby-exports';
import { useRef } from 'react';
import { Store } from './contacts-window-store';

/** Narrows the list while the person types. */
export function ContactListSearch() {
  const field = useRef<HTMLInputElement>(null);
  const { search, place } = useStores([Store], () => {
    const perspective = Store.perspective();
    return {
      search: Store.search(),
      place: 'label' in perspective ? perspective.label : localized('All Contacts'),
    };
  });
  const placeholder = localized('Search %@', place);
  return (
    <div className="contact-search">
      <RetinaImg
        name="searchloupe.png"
        mode={RetinaImg.Mode.ContentIsMask}
        onClick={() => field.current!.focus()}
      />
      <input
        ref={field}
        type="text"
        value={search}
        placeholder={placeholder}
        aria-label={placeholder}
        onChange={event => Store.setSearch(event.target.value)}
      />
      {search && (
        <RetinaImg
          className="clear"
          name="searchclear.png"
          mode={RetinaImg.Mode.ContentIsMask}
          onMouseDown={event => {
            // The field keeps the focus.
            event.preventDefault();
            Store.setSearch('');
          }}
        />
      )}
    </div>
  );
}
ContactListSearch.displayName = 'ContactListSearch';
