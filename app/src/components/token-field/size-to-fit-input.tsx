/*
 * Draws a text input beside a span with the same text, and after each render gives the input the
 * measured width of that span.
 */
import {
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  type InputHTMLAttributes,
  type Ref,
} from 'react';

export interface SizeToFitInputHandle {
  focus(options?: FocusOptions): void;
  /** All of its text. */
  select(): void;
  selectionRange(): { readonly start: number; readonly end: number };
}

interface SizeToFitInputProps extends InputHTMLAttributes<HTMLInputElement> {
  readonly value: string;
  readonly ref?: Ref<SizeToFitInputHandle>;
}

/** For the caret, and for the letters that the next key brings. */
const SPARE_PIXELS = 10;

/** A text field that is as wide as its text. */
export function SizeToFitInput({ ref, value, style, ...others }: SizeToFitInputProps) {
  const input = useRef<HTMLInputElement>(null);
  const measure = useRef<HTMLSpanElement>(null);

  // There is no dependency list, so a change of class or font is measured too, and before the
  // browser paints. The JSX gives the width as 1 in every render, so React sees no change there
  // and leaves the width set here alone.
  useLayoutEffect(() => {
    // A text measured at 40 pixels gives 50; an empty one gives 1, without the spare pixels.
    const width = value ? measure.current!.offsetWidth + SPARE_PIXELS : 1;
    input.current!.style.width = `${width}px`;
  });
  useImperativeHandle(
    ref,
    () => ({
      focus: options => input.current!.focus(options),
      select: () => input.current!.select(),
      selectionRange: () => ({
        start: input.current!.selectionStart ?? 0,
        end: input.current!.selectionEnd ?? 0,
      }),
    }),
    [],
  );
  return (
    <>
      <span ref={measure} className="size-to-fit-measure" aria-hidden>
        {value}
      </span>
      <input {...others} ref={input} type="text" value={value} style={{ ...style, width: 1 }} />
    </>
  );
}
SizeToFitInput.displayName = 'SizeToFitInput';
