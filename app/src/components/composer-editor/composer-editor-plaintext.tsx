/*
 * Wraps a draft's plain text while it is typed, and keeps its own undo history and caret. Input
 * goes through `change`, which wraps the field in place, and `report`, which records the text,
 * hands it to the owner and fits the height. When a new `value` changes what the field held,
 * `CaretInPlace` corrects the caret. Undo and redo write to the field through `show` and then take
 * the same way through `report`. These steps read the field, not React state, so the DOM has to be
 * changed before `report` runs.
 */
import {
  Component,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  type ClipboardEvent,
  type DragEvent,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  type RefObject,
  type SyntheticEvent,
} from 'react';
import { localized } from '../../intl';
import { KeyCommandsRegion } from '../key-commands-region';
import type { ComposerEditorHandle } from './composer-editor';
import type { PropsForPlugins } from './document-model';
import { handleFilePasted, type FileReceivers } from './pasted-files';
import { endOfDifference, placeAfterChange, PlaintextHistory } from './plaintext-history';
import {
  endOfReplyText,
  QUOTED_LINE_WIDTH,
  SOFT_NEWLINE,
  wrapPlaintextWithSelection,
} from './plaintext';

interface ComposerEditorPlaintextProps extends FileReceivers {
  readonly value: string;
  readonly onChange: (text: string) => void;
  readonly className?: string;
  readonly propsForPlugins?: PropsForPlugins;
  readonly onDrop?: (event: DragEvent) => void;
  readonly ref?: Ref<ComposerEditorHandle>;
}

/** Edits a draft in plain text, with lines that every mail program can show. */
export function ComposerEditorPlaintext(props: ComposerEditorPlaintextProps) {
  const { value, onChange, className, onDrop, onFileReceived, onBlobReceived, ref } = props;
  const wrapper = useRef<HTMLDivElement>(null);
  const input = useRef<HTMLTextAreaElement>(null);
  const [history] = useState(() => new PlaintextHistory(value));
  const hasBeenLeft = useRef(false);

  useLayoutEffect(() => {
    history.add(value, 'from elsewhere');
    growWithText(wrapper.current!, input.current!);
  }, [value, history]);
  useImperativeHandle(ref, () => {
    // `focus()` can run `onFocus`, which may move the caret, so the range is set afterwards. The
    // offset is a function in order to read the text as it is then.
    const focusAt = (offset: () => number) => {
      input.current!.focus();
      input.current!.setSelectionRange(offset(), offset(), 'forward');
    };
    const focusEndReplyText = () => focusAt(() => endOfReplyText(input.current!.value));
    return {
      focus: focusEndReplyText,
      focusEndReplyText,
      focusEndAbsolute: () => focusAt(() => input.current!.value.length),
      goOn: () => {
        // Read before `focus()`, as `onFocus` may move a caret that stands at the end. A field
        // that was never left has no place to restore and keeps the one that `onFocus` chose.
        const { selectionStart, selectionEnd } = input.current!;
        input.current!.focus();
        if (hasBeenLeft.current) input.current!.setSelectionRange(selectionStart, selectionEnd);
      },
      caret: () => ({ path: [], offset: input.current!.selectionEnd }),
      focusAt: ({ offset }) => focusAt(() => offset),
      removeQuotedText: () => {},
      placeOfNextPicture: () => undefined,
      insertInlineAttachment: () => {},
    };
  }, []);

  // Holds the latest `onChange`. The undo commands are made once and keep the `show` and `report`
  // of the first render, which would otherwise go on calling the first owner.
  const owner = useRef(onChange);
  useLayoutEffect(() => {
    owner.current = onChange;
  });
  const report = (kind: string) => {
    const text = input.current!;
    history.add(text.value, kind);
    owner.current(text.value);
    growWithText(wrapper.current!, text);
  };
  const show = (text: string | null) => {
    if (text === null) return;
    // Compared before the field is overwritten, because the old text is needed and a new value
    // moves the caret.
    const caret = endOfDifference(text, input.current!.value);
    input.current!.value = text;
    input.current!.setSelectionRange(caret, caret);
    report('history');
  };
  const [commands] = useState(() => undoing(history, show));

  const change = ({ nativeEvent }: SyntheticEvent) => {
    // The event that ends a composition has neither field, so it counts as finished, and the text
    // is wrapped then.
    const { isComposing, inputType = 'composition' } = nativeEvent as InputEvent;
    // An input method would go on in a text that is no longer there.
    if (!isComposing) wrap(input.current!);
    report(inputType);
  };
  const onKeyUp = ({ key }: KeyboardEvent) => {
    const text = input.current!;
    const start = key === 'Backspace' ? startOfEmptyQuote(text) : null;
    if (start === null) return;
    // With `a\n> ` and the caret at 4, the marks begin at 2 and `a\n` is left. `setRangeText`
    // fires no input event, hence the report.
    text.setRangeText('', start, text.selectionStart, 'start');
    report('deleteContentBackward');
  };
  const onPaste = (event: ClipboardEvent) => {
    if (onFileReceived && handleFilePasted(event, onFileReceived, onBlobReceived)) {
      event.preventDefault();
    }
  };
  const isWindowLeft = useRef(false);
  const onBlur = () => {
    hasBeenLeft.current = true;
    // When the whole window loses the focus, the text area stays the active element. When the
    // focus goes elsewhere in the page, it does not.
    isWindowLeft.current = document.activeElement === input.current;
  };
  /** The caret would stand below the quote. Back from another program, it stays where it was. */
  const onFocus = () => {
    const text = input.current!;
    if (isWindowLeft.current || text.selectionStart !== text.value.length) return;
    const end = endOfReplyText(text.value);
    text.setSelectionRange(end, end, 'forward');
  };

  return (
    <KeyCommandsRegion
      ref={wrapper}
      localHandlers={commands}
      className={['composer-editor-plaintext', className].filter(Boolean).join(' ')}
      onDrop={onDrop}
    >
      <CaretInPlace input={input}>
        <textarea
          ref={input}
          aria-label={localized('Message')}
          // Each paragraph runs as it begins. An empty text keeps to the interface.
          dir={value ? 'auto' : undefined}
          value={value}
          cols={QUOTED_LINE_WIDTH}
          wrap="hard"
          onChange={change}
          onCompositionEnd={change}
          onKeyUp={onKeyUp}
          onPaste={onPaste}
          onFocus={onFocus}
          onBlur={onBlur}
        />
      </CaretInPlace>
    </KeyCommandsRegion>
  );
}
ComposerEditorPlaintext.displayName = 'ComposerEditorPlaintext';

interface CaretInPlaceProps {
  readonly input: RefObject<HTMLTextAreaElement | null>;
  readonly children: ReactNode;
}

/** A browser puts the caret at the end of a text that comes from elsewhere, which is below the quote. */
class CaretInPlace extends Component<CaretInPlaceProps> {
  /**
   * Runs before React changes the DOM, so this is still the old text with its caret.
   */
  override getSnapshotBeforeUpdate() {
    const { value, selectionStart, selectionEnd, selectionDirection } = this.props.input.current!;
    return { value, places: [selectionStart, selectionEnd], selectionDirection };
  }

  override componentDidUpdate(
    _props: CaretInPlaceProps,
    _state: unknown,
    { value, places, selectionDirection }: ReturnType<CaretInPlace['getSnapshotBeforeUpdate']>,
  ): void {
    const text = this.props.input.current!;
    if (text.value === value || document.activeElement !== text) return;
    // Places in the old text become places in the new: 3 in `Yes` is 4 once it reads `Yes,`.
    const [start, end] = places.map(place => placeAfterChange(text.value, value, place));
    text.setSelectionRange(start!, end!, selectionDirection);
  }

  override render(): ReactNode {
    return this.props.children;
  }
}

const undoing = (history: PlaintextHistory, show: (text: string | null) => void) => ({
  'core:undo': (event: Event) => {
    event.stopPropagation();
    show(history.undo());
  },
  'core:redo': (event: Event) => {
    event.stopPropagation();
    show(history.redo());
  },
});

function wrap(text: HTMLTextAreaElement) {
  const { value, selectionStart, selectionEnd } = wrapPlaintextWithSelection(text);
  if (value === text.value) return;
  // Read first: a new value resets the selection and its direction.
  const { selectionDirection } = text;
  text.value = value;
  text.setSelectionRange(selectionStart, selectionEnd, selectionDirection);
}

/** The page must not jump while the text is measured. */
function growWithText(wrapper: HTMLElement, input: HTMLTextAreaElement) {
  wrapper.style.height = `${input.offsetHeight}px`;
  input.style.height = 'auto';
  // `scrollHeight` leaves out the borders, which are the difference of the other two: 120 + 42 -
  // 40 = 122. It never falls below the visible height, so `auto` has to come first for the field
  // to shrink.
  input.style.height = `${input.scrollHeight + input.offsetHeight - input.clientHeight}px`;
  wrapper.style.height = input.style.height;
}

/** Where the marks of a quoted line begin that has nothing else before the caret. */
function startOfEmptyQuote({ value, selectionStart, selectionEnd }: HTMLTextAreaElement) {
  if (selectionStart !== selectionEnd) return null;
  const before = value.slice(0, selectionStart).replaceAll(SOFT_NEWLINE, '\n\n');
  const marks = /(?:^|\n)(>+ )$/.exec(before)?.[1];
  return marks ? selectionStart - marks.length : null;
}
