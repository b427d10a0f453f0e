import { useLayoutEffect, useRef, type KeyboardEvent, type SyntheticEvent } from 'react';

interface OutlineInputProps {
  readonly text: string;
  readonly placeholder?: string;
  readonly onCommit: (text: string, event: SyntheticEvent) => void;
  readonly onCancel: (event: SyntheticEvent) => void;
}

/** The field in which an entry of a tree gets its name. Whoever turns away leaves the name as it was. */
export function OutlineInput({ text, placeholder = '', onCommit, onCancel }: OutlineInputProps) {
  const field = useRef<HTMLInputElement>(null);
  // Taking the field away is a loss of focus, too.
  const isDone = useRef(false);
  const end = (report: () => void) => {
    if (isDone.current) return;
    isDone.current = true;
    report();
  };

  useLayoutEffect(() => {
    const { current } = field;
    current!.focus();
    current!.setSelectionRange(text.length, text.length);
    // Only the first text: the person may have written since.
  }, []);

  const pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing) return;
    const { value } = event.currentTarget;
    if (event.key === 'Enter' || event.key === 'Return') end(() => onCommit(value, event));
    else if (event.key === 'Escape') end(() => onCancel(event));
    else return;
    event.stopPropagation();
  };

  return (
    <input
      ref={field}
      className="item-input"
      tabIndex={0}
      placeholder={placeholder}
      defaultValue={text}
      onKeyDown={pressKey}
      onBlur={event => end(() => onCancel(event))}
      onClick={event => event.stopPropagation()}
      onDoubleClick={event => event.stopPropagation()}
    />
  );
}
