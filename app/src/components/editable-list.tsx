/*
 * Draws entries as a list box in which one can be selected, and turns clicks, commands, keys and
 * drags into requests to the owner, who holds the entries and passes them in anew. The list itself
 * keeps what is being edited, created or dragged over, and the selection unless the owner takes
 * that on. All ways of selecting meet in select, and all positions refer to the current items.
 * When the owner makes new entries, the list remembers how it was before and opens a name field
 * once the new one is selected.
 */
import {
  Component,
  createRef,
  type DragEvent,
  type InputHTMLAttributes,
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
} from 'react';
import { generateTempId } from '../flux/models/utils/temporary-ids';
import { localized } from '../intl';
import { dragRow, draggedIndex, insertionIndexFor } from './editable-list-drag';
import { KeyCommandsRegion } from './key-commands-region';
import { NameField } from './name-field';
import { pressable } from './pressable';
import { RetinaImg } from './retina-img';
import { ScrollRegion } from './scroll-region';

export interface EditableListProps<Item = any> {
  readonly items?: readonly Item[];
  /** Only an entry that is shown as text can be edited, or one that has a name. */
  readonly itemContent?: (item: Item) => ReactNode;
  readonly itemName?: (item: Item) => string;
  readonly className?: string;
  /**
   * Spread before the list's own properties, so it cannot replace how the field commits or
   * cancels.
   */
  readonly createInputProps?: InputHTMLAttributes<HTMLInputElement>;
  readonly showEditIcon?: boolean;
  readonly showCreateButton?: boolean;
  readonly showDeleteButton?: boolean;
  /** With it, the owner makes new entries, and selects them; otherwise a field asks for their name. */
  readonly onCreateItem?: () => void;
  /** The first entry has just been made, by a button outside of the list. */
  readonly isFirstNew?: boolean;
  readonly onItemCreated?: (name: string) => void;
  readonly onItemEdited?: (text: string, item: Item, index: number) => void;
  /** An owner who asks the person first says what has become of that. */
  readonly onDeleteItem?: (item: Item, index: number) => void | Promise<boolean>;
  /** @param end where the entry is after the move */
  readonly onReorderItem?: (item: Item, start: number, end: number) => void;
  /** With it, the owner keeps the selection, and says in `selected` what it is. */
  readonly onSelectItem?: (item: Item, index: number) => void;
  /**
   * Read only together with onSelectItem.
   */
  readonly selected?: Item | null;
}

interface EditableListState<Item> {
  /** Before which row a drag would put its own; -1 for none. */
  readonly dropInsertionIndex: number;
  /**
   * A position, not an entry; -1 for none. If the owner reorders the entries meanwhile, the field
   * stays at this place.
   */
  readonly editingIndex: number;
  /** Whether the entry that is edited has only the name that its owner has given it. */
  readonly isNew: boolean;
  readonly creatingItem: boolean;
  /**
   * Unused while the owner keeps the selection. Found again by identity, so an equal copy of the
   * entry does not count as selected.
   */
  readonly selected: Item | null;
}

const none: readonly never[] = [];
const itself = (item: any) => item;

/** Entries that can be selected, added, renamed, deleted and put in order. */
export class EditableList<Item = any> extends Component<
  EditableListProps<Item>,
  EditableListState<Item>
> {
  static readonly displayName = 'EditableList';
  /**
   * isFirstNew counts when the list is mounted; a later change of it opens no field.
   */
  override state: EditableListState<Item> = {
    dropInsertionIndex: -1,
    editingIndex: this.props.isFirstNew ? 0 : -1,
    isNew: Boolean(this.props.isFirstNew),
    creatingItem: false,
    selected: null,
  };
  /**
   * Begins the ids of the rows and is part of the type of a drag, so that several lists on one
   * page are kept apart.
   */
  private readonly listId = generateTempId();
  private readonly root = createRef<HTMLDivElement>();
  private readonly scrollRegion = createRef<ScrollRegion>();
  /** How the list was when the person asked its owner for another entry. */
  private beforeCreating: { readonly names: unknown[]; readonly selected?: Item } | null = null;
  private readonly commands = {
    'core:previous-item': (event: Event) => this.move(event, -1),
    'core:next-item': (event: Event) => this.move(event, 1),
  };

  /**
   * Entries and selection may arrive in separate updates, so this waits until both have changed.
   * Names are counted rather than looked up, because the new one may equal an old one: with one
   * 'Untitled' before and two now, the selected entry is new. Selecting an old entry leaves its
   * count as it was.
   */
  override componentDidUpdate() {
    const before = this.beforeCreating;
    const selected = this.items[this.selectedIndex];
    if (!before || selected === undefined || selected === before.selected) return;
    const countIn = (names: unknown[]) =>
      names.filter(name => name === this.nameOf(selected)).length;
    if (countIn(this.names()) === countIn(before.names)) return;
    // Cleared first, or the update caused by setState would get here again.
    this.beforeCreating = null;
    // Whoever has made it types its name, and the window has shortcuts for these letters.
    this.setState({ editingIndex: this.selectedIndex, isNew: true });
  }

  override render() {
    const { className = '', createInputProps } = this.props;
    const { dropInsertionIndex, creatingItem } = this.state;
    const rows = this.items.map((item, index) => this.renderItem(item, index));
    if (creatingItem) {
      rows.push(
        <div key="create-item-input" className="create-item-input">
          <NameField
            {...createInputProps}
            commitsOnBlur
            onCommit={(name, event) => this.endCreating(name, event)}
            onCancel={event => this.endCreating('', event)}
          />
        </div>,
      );
    }
    if (dropInsertionIndex !== -1) {
      const marker = (
        <div key="insertion-point" className="insertion-point">
          <div />
        </div>
      );
      // The marker goes in after the rows are complete, so an index equal to the number of entries
      // puts it after the last one and before a field for a new name.
      rows.splice(dropInsertionIndex, 0, marker);
    }
    return (
      <KeyCommandsRegion
        ref={this.root}
        tabIndex={0}
        role="group"
        aria-activedescendant={
          this.selectedIndex === -1 ? undefined : this.rowId(this.selectedIndex)
        }
        className={`umbrine-editable-list ${className}`}
        localHandlers={this.commands}
        onKeyDown={event => this.pressKey(event)}
      >
        <ScrollRegion
          ref={this.scrollRegion}
          className="items-wrapper"
          role="listbox"
          onDragOver={event => this.dragOver(event)}
          onDragLeave={() => this.setState({ dropInsertionIndex: -1 })}
          onDrop={event => this.drop(event)}
        >
          {rows}
        </ScrollRegion>
        {this.renderButtons()}
      </KeyCommandsRegion>
    );
  }

  private renderItem(item: Item, index: number) {
    const { itemContent = itself, showEditIcon = false } = this.props;
    const content: ReactNode = itemContent(item);
    // May differ from the content: with itemName, an entry drawn as an element can still be edited
    // by its name.
    const name = this.nameOf(item);
    const isEditing = index === this.state.editingIndex;
    const isText = name !== undefined;
    const classes = [
      'list-item',
      index === this.selectedIndex && 'selected',
      isEditing && 'editing',
      isText && 'editable-item',
      showEditIcon && !isEditing && 'with-edit-icon',
    ];
    const edit = () => {
      if (isText) this.setState({ editingIndex: index });
    };
    return (
      <div
        key={index}
        id={this.rowId(index)}
        role="option"
        aria-selected={index === this.selectedIndex}
        className={classes.filter(Boolean).join(' ')}
        data-item-idx={index}
        draggable
        onDragStart={event => this.dragStart(event, index)}
        onClick={() => this.select(item, index)}
        onDoubleClick={edit}
      >
        {isEditing && isText ? (
          <NameField
            placeholder={name}
            defaultValue={name}
            commitsOnBlur
            replacesName={this.state.isNew}
            onCommit={(text, event) => {
              // The owner is told also when the text is still the old name, and gets the entry as
              // it was before.
              this.endEditing(event);
              this.props.onItemEdited?.(text, item, index);
            }}
            onCancel={event => this.endEditing(event)}
          />
        ) : (
          content
        )}
        <RetinaImg
          className="edit-icon"
          name="edit-icon.png"
          title={localized('Edit Item')}
          aria-hidden
          mode={RetinaImg.Mode.ContentIsMask}
          onClick={edit}
        />
      </div>
    );
  }

  private renderButtons() {
    const { showCreateButton = true, showDeleteButton = true } = this.props;
    const isNoneSelected = this.selectedIndex === -1;
    return (
      <div className="buttons-wrapper">
        {showCreateButton && (
          <div
            className="btn-editable-list"
            aria-label={localized('Add')}
            {...pressable(() => this.create())}
          >
            <Glyph path="M6 1v10M1 6h10" />
          </div>
        )}
        {showDeleteButton && (
          <div
            className={`btn-editable-list${isNoneSelected ? ' btn-disabled' : ''}`}
            aria-label={localized('Delete')}
            aria-disabled={isNoneSelected}
            {...pressable(() => this.delete())}
          >
            <Glyph path="M1 6h10" />
          </div>
        )}
      </div>
    );
  }

  private rowId(index: number): string {
    return `${this.listId}-${index}`;
  }

  /** What can be edited of the entry. */
  private nameOf(item: Item): string | undefined {
    // Each falls back on the next: without itemName the content is the name, and without
    // itemContent the entry itself. Plain strings can therefore be edited with neither.
    const { itemContent = itself, itemName = itemContent } = this.props;
    const name: ReactNode = itemName(item);
    return typeof name === 'string' ? name : undefined;
  }

  private names(): unknown[] {
    return this.items.map(item => this.nameOf(item));
  }

  private get items(): readonly Item[] {
    return this.props.items ?? none;
  }

  /** -1 also when the selected entry is no longer in the list. */
  private get selectedIndex(): number {
    // onSelectItem decides who keeps the selection, even if `selected` is missing; then nothing is
    // selected.
    const { onSelectItem, selected } = this.props;
    return this.items.indexOf((onSelectItem ? selected : this.state.selected) as Item);
  }

  private select(item: Item, index: number) {
    const { onSelectItem } = this.props;
    // Whoever selects another entry meanwhile no longer waits for the new one, so no field opens
    // for it later.
    this.beforeCreating = null;
    if (onSelectItem) onSelectItem(item, index);
    else this.setState({ selected: item });
  }

  private move(event: Event, step: 1 | -1) {
    event.stopPropagation();
    const { items, selectedIndex } = this;
    // Clamped to the list: with none selected, -1, both directions lead to 0, and from the last of
    // three a step on stays at 2. An empty list gives -1, equal to the selection, and so returns
    // before anything is looked up.
    const index = Math.min(items.length - 1, Math.max(0, selectedIndex + step));
    if (index === selectedIndex) return;
    this.scrollRegion.current!.scrollTo(this.rows()[index]!);
    this.select(items[index]!, index);
  }

  /** Does by key what a double click and a drag do. */
  private pressKey(event: KeyboardEvent) {
    const { items, selectedIndex: index } = this;
    const item = items[index];
    // Keys typed in a name field or pressed on a button bubble up to here and must keep their own
    // meaning.
    if (event.target !== event.currentTarget || item === undefined) return;
    const { onReorderItem } = this.props;
    // False without Alt and undefined for other keys, so that either falls through to the test for
    // editing.
    const step = event.altKey && { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (step && onReorderItem) {
      // At either end there is no neighbour and nothing is asked, but the key is still used up.
      if (items[index + step] !== undefined) onReorderItem(item, index, index + step);
    } else if (['Enter', 'F2'].includes(event.key) && this.nameOf(item) !== undefined) {
      this.setState({ editingIndex: index });
    } else return;
    event.preventDefault();
    event.stopPropagation();
  }

  private create() {
    const { onCreateItem } = this.props;
    if (!onCreateItem) return this.setState({ creatingItem: true });
    // Taken before the owner is asked, who may change entries and selection at once.
    this.beforeCreating = { names: this.names(), selected: this.items[this.selectedIndex] };
    onCreateItem();
  }

  private endCreating(name: string, event: SyntheticEvent) {
    this.setState({ creatingItem: false });
    this.takeFocusBack(event);
    // Cancelling passes an empty name, and the owner hears nothing of it.
    if (name) this.props.onItemCreated?.(name);
  }

  private endEditing(event: SyntheticEvent) {
    this.setState({ editingIndex: -1, isNew: false });
    this.takeFocusBack(event);
  }

  /** Not from where the person has turned to: what they type there would become commands. */
  private takeFocusBack({ type }: SyntheticEvent) {
    if (type !== 'blur') this.root.current!.focus();
  }

  private delete() {
    // The entries are held from before the deletion, so that the neighbour is still the right one
    // when the owner has removed the entry or answers later.
    const { items, selectedIndex: index } = this;
    if (index === -1) return;
    const next = index === 0 ? 1 : index - 1;
    const selectNext = () => {
      // When the only entry is deleted, next is 1 and there is nothing to select.
      if (next < items.length) this.select(items[next]!, next);
    };
    const isDeleted = this.props.onDeleteItem?.(items[index]!, index);
    // An owner who returns nothing counts as having deleted. A promise is waited for, and an
    // answer of false leaves the selection where it is.
    if (!isDeleted) selectNext();
    else void isDeleted.then(is => is && selectNext());
  }

  private dragStart(event: DragEvent, index: number) {
    // In a row that is being edited, a drag with the mouse has to select text in the field.
    if (!this.props.onReorderItem || index === this.state.editingIndex) event.preventDefault();
    else dragRow(event, index, this.listId);
  }

  private dragOver(event: DragEvent) {
    event.preventDefault();
    const dropInsertionIndex = insertionIndexFor(event, this.rows(), this.listId);
    // The event repeats while the pointer rests, so the list is drawn again only for a new place.
    if (dropInsertionIndex !== this.state.dropInsertionIndex) this.setState({ dropInsertionIndex });
  }

  private drop(event: DragEvent) {
    const { dropInsertionIndex: to } = this.state;
    const start = draggedIndex(event);
    this.setState({ dropInsertionIndex: -1 });
    if (to === -1 || start === null || to === start) return;
    // The place was counted with the dragged entry still in its row, so all places behind it move
    // up by one: from 1 to before 3 ends at 2, while from 2 to before 0 ends at 0.
    this.props.onReorderItem?.(this.items[start]!, start, to > start ? to - 1 : to);
  }

  /**
   * Neither the marker nor the field for a new name has this class, so the indexes match those of
   * the items even during a drag.
   */
  private rows(): Element[] {
    return [...this.root.current!.querySelectorAll('.list-item')];
  }
}

/**
 * Drawn in the text colour of its button, so that it follows the button's styles.
 */
function Glyph({ path }: { readonly path: string }) {
  return (
    <svg width="12" height="12" viewBox="0 0 12 12" stroke="currentColor" strokeLinecap="round">
      <path d={path} strokeWidth="1.5" />
    </svg>
  );
}
