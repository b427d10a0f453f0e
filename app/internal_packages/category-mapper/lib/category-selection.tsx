/*
 * Offers folders, and labels where allowed, in a dropdown with a search field. The typed text is
 * component state: each change filters and sorts the categories again through categoriesFor, and
 * the rows set the matching part in bold. Paths are decoded from the IMAP form of UTF-7 only to
 * search, sort and show them, so onSelect gets the category object with its path as it came in.
 */
import { Label, Utils, imapUtf7, isComposing, localized, type Category } from 'quenby-exports';
import { BoldedSearchResult, DropdownMenu, RetinaImg } from 'quenby-component-kit';
import { useState, type KeyboardEvent } from 'react';

interface CategorySelectionProps {
  readonly all: readonly Category[];
  readonly current?: Category;
  readonly onSelect: (category: Category) => void;
  /** They are in `all` then. */
  readonly allowLabels: boolean;
}

/** Shows a folder, and lets another one be searched and chosen in its place. */
export function CategorySelection({ all, current, allowLabels, onSelect }: CategorySelectionProps) {
  // While this is empty no item is preselected (index -1). As soon as there is text, the first
  // match is (index 0).
  const [searchValue, setSearchValue] = useState('');
  const placeholder = allowLabels
    ? localized('Choose folder or label')
    : localized('Choose folder');
  return (
    <DropdownMenu<Category | null>
      className="category-selection"
      intitialSelectionItem={current ?? null}
      headerComponents={
        <input
          type="text"
          tabIndex={-1}
          className="search"
          placeholder={placeholder}
          aria-label={placeholder}
          value={searchValue}
          onChange={event => setSearchValue(event.target.value)}
          onKeyDown={closeOnEscape}
        />
      }
      items={categoriesFor(all, searchValue)}
      itemKey={category => category!.id}
      itemContent={category => <CategoryWithPath category={category} query={searchValue} />}
      defaultSelectedIndex={searchValue === '' ? -1 : 0}
      onSelect={category => onSelect(category!)}
    />
  );
}
CategorySelection.displayName = 'CategorySelection';

/** Those with a word in their path that begins with the text, in the order of their paths. */
export function categoriesFor(all: readonly Category[], searchValue: string): readonly Category[] {
  // Tested against decoded paths: "bü" finds "a/B&APw-ro", which reads "a/Büro", while the encoded
  // form would not match. An empty text matches all.
  const isWanted = Utils.wordSearchRegExp(searchValue);
  // Upper case makes the order ignore case: "a/Büro" comes before "B" and "Z", although a small
  // "a" has a higher code than either. The sort works on the new array made by map, so the
  // caller's list keeps its order.
  return all
    .map(category => ({ category, path: imapUtf7.decode(category.path) }))
    .filter(({ path }) => isWanted.test(path))
    .map(({ category, path }) => ({ category, order: path.toUpperCase() }))
    .sort((one, other) => (one.order < other.order ? -1 : one.order > other.order ? 1 : 0))
    .map(({ category }) => category);
}

interface CategoryWithPathProps {
  readonly category: Category | null;
  readonly query: string;
}

function CategoryWithPath({ category, query }: CategoryWithPathProps) {
  // Null stands for a role without a folder and comes from the missing current above;
  // categoriesFor never returns it.
  if (!category) {
    return (
      <>
        <span className="no-icon" />
        <span className="path">({localized('None [folder]')})</span>
      </>
    );
  }
  const path = imapUtf7.decode(category.path);
  return (
    <>
      <RetinaImg
        name={`${category.role}.png`}
        fallback={category instanceof Label ? 'tag.png' : 'folder.png'}
        mode={RetinaImg.Mode.ContentIsMask}
      />
      <span className="path" dir="auto" title={path}>
        <BoldedSearchResult value={path} query={query} />
      </span>
    </>
  );
}

/** An empty list leaves all keys to what is around it, and Escape would close the preferences. */
function closeOnEscape(event: KeyboardEvent<HTMLInputElement>) {
  // During composition, Escape belongs to the input method and must not move the focus.
  if (event.key !== 'Escape' || isComposing(event.nativeEvent)) return;
  event.stopPropagation();
  // The field is rendered as a header inside the dropdown, which is why an ancestor with this
  // class is taken for granted.
  event.currentTarget.closest<HTMLElement>('.dropdown-menu')!.focus();
}
