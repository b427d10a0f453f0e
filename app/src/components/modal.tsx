import { useEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react';
import { Actions } from '../flux/actions';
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
  const [isAnimated, setAnimated] = useState(false);

  useEffect(() => {
    mostImportantElement(container.current!)?.focus();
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
      // After a press on a blank spot, Escape must still be heard here.
      tabIndex={-1}
      onClick={() => Actions.closeModal()}
      onKeyDown={closeOnEscape}
    >
      <div
        className="modal"
        role="dialog"
        style={{ height, width }}
        onClick={event => event.stopPropagation()}
      >
        <RetinaImg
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

function closeOnEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape') return;
  // The key would also close the sheet below.
  event.stopPropagation();
  Actions.closeModal();
}
