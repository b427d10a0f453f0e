import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type KeyboardEvent,
  type ReactNode,
} from 'react';
import { Actions } from '../flux/actions';
import { localized } from '../intl';
import { isComposing } from '../platform/composing-keys';
import { mostImportantElement } from './focusable-elements';
import { RetinaImg } from './retina-img';

export interface ModalProps {
  readonly height?: number;
  readonly width?: number;
  readonly children?: ReactNode;
}

/** A dialog in the middle of the window, which is darkened below it. */
export function Modal({ height, width, children }: ModalProps) {
  const container = useRef<HTMLDivElement>(null);
  const dialog = useRef<HTMLDivElement>(null);
  const [isAnimated, setAnimated] = useState(false);

  useLayoutEffect(() => {
    const { current } = container;
    // What the content begins with says what is asked.
    const heading = current!.querySelector('h1, h2, h3, h4, h5, h6');
    dialog.current!.ariaLabelledByElements = heading && [heading];
    const windowBelow = document.getElementById('sheet-container');
    windowBelow?.toggleAttribute('inert', true);
    mostImportantElement(current!)?.focus();
    // Escape must be heard here also when there is nothing to type into.
    if (!current!.contains(document.activeElement)) current!.focus();
    return () => void windowBelow?.toggleAttribute('inert', false);
  }, []);

  useEffect(() => {
    // The first frame paints the state that the transition begins with.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setAnimated(true));
    });
    return () => cancelAnimationFrame(frame);
  }, []);

  return (
    <div
      ref={container}
      className={`modal-container${isAnimated ? ' animate' : ''}`}
      tabIndex={-1}
      onClick={() => Actions.closeModal()}
      onKeyDown={pressKey}
    >
      <div
        ref={dialog}
        className="modal"
        role="dialog"
        aria-modal
        style={{ height, width }}
        onClick={event => event.stopPropagation()}
      >
        <RetinaImg
          role="button"
          aria-label={localized('Close')}
          className="modal-close"
          name="modal-close.png"
          mode={RetinaImg.Mode.ContentDark}
          style={{ width: 14 }}
          onClick={event => {
            event.stopPropagation();
            Actions.closeModal();
          }}
        />
        {children}
      </div>
    </div>
  );
}
Modal.displayName = 'Modal';

function pressKey(event: KeyboardEvent) {
  const isEscape = event.key === 'Escape' && !isComposing(event.nativeEvent);
  // The window's shortcuts would act on the mail below. Content that hears commands still gets them.
  const hearsCommands = (event.target as Element).closest('.key-commands-region') !== null;
  if (isEscape || !hearsCommands) event.stopPropagation();
  if (isEscape) Actions.closeModal();
}
