import {
  useLayoutEffect,
  useRef,
  type InputHTMLAttributes,
  type KeyboardEvent,
  type SyntheticEvent,
} from 'react';
import { isComposing } from '../platform/composing-keys';
import { noteFocus } from '../platform/former-focus';

interface NameFieldProps extends InputHTMLAttributes<HTMLInputElement> {
  readonly onCommit: (text: string, event: SyntheticEvent) => void;
  readonly onCancel: (event: SyntheticEvent) => void;
  /** Whether the text counts when the person turns to something else. */
  readonly commitsOnBlur?: boolean;
  /** Whether what is typed takes the place of the present name. */
  readonly replacesName?: boolean;
}

/** The field in which an entry of a list or tree gets its name, until it has said how that ended. */
export function NameField(props: NameFieldProps) {
  const { onCommit, onCancel, commitsOnBlur = false, replacesName = false, ...others } = props;
  const field = useRef<HTMLInputElement>(null);
  // Being taken away is a loss of focus, too.
  const isDone = useRef(false);
  useLayoutEffect(() => {
    const giveFocusBack = noteFocus();
    const { current } = field;
    current!.focus();
    const end = current!.value.length;
    current!.setSelectionRange(replacesName ? 0 : end, end);
    return () => {
      if (document.activeElement === current) giveFocusBack();
    };
  }, []);

  const end = (event: SyntheticEvent<HTMLInputElement>, isCommit: boolean) => {
    if (isDone.current) return;
    isDone.current = true;
    if (isCommit) onCommit(event.currentTarget.value, event);
    else onCancel(event);
  };
  const pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    event.stopPropagation();
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'Enter' || event.key === 'Return') end(event, true);
    if (event.key === 'Escape') end(event, false);
  };
  return (
    <input
      type="text"
      {...others}
      ref={field}
      onKeyDown={pressKey}
      onBlur={event => end(event, commitsOnBlur)}
      // The entry would be chosen, or the field opened once more.
      onClick={event => event.stopPropagation()}
      onDoubleClick={event => event.stopPropagation()}
    />
  );
}
