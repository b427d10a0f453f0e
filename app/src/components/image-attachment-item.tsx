/*
 * Shows an attachment as a picture in a tile, with progress, buttons, a menu and a corner to drag.
 * A download decides what is drawn: a spinner at first, then the picture under an address that
 * changes with the percentage, and finally the plain path. The tile keeps its own reference to its
 * element, since making it editable and resizing it both need that, and passes the same element on
 * to the caller's `ref`.
 */
import { useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { ActionButton } from './attachment-tiles/action-button';
import { resizeImage } from './attachment-tiles/image-resize';
import { ProgressBar } from './attachment-tiles/progress-bar';
import {
  elementAttributes,
  showMenuOfTile,
  type AttachmentTileProps,
  type Download,
} from './attachment-tiles/tile-props';
import { Spinner } from './spinner';

/**
 * A width or height of 0 counts as not given.
 */
export interface ImageAttachmentItemProps extends AttachmentTileProps {
  /** In pixels; the picture's own size where nothing is given. */
  readonly imgProps?: { readonly width?: number; readonly height?: number };
  /**
   * Handed to `resizeImage` when the corner is pressed.
   */
  readonly onResized?: (width: number, height: number) => void;
}

const ICONS = { remove: 'image-cancel-button.png', save: 'image-download-button.png' };

/** So little of a picture is not worth showing. */
const PLACEHOLDER_PERCENT = 5;

/** An attachment as the picture that it is, which can be drawn larger or smaller in a draft. */
export function ImageAttachmentItem(props: ImageAttachmentItemProps) {
  const { filePath, displayName, download, draggable = true, imgProps, onResized, ...rest } = props;
  // What is left in `others` goes through `elementAttributes` onto the outermost element.
  const { onOpenAttachment, onSaveAttachment, onRemoveAttachment, className, ref, ...others } =
    rest;
  const root = useRef<HTMLDivElement>(null);
  // Set by the first picture that loads, and it stays set when the address changes with the next
  // step, so the class `loaded` does not come and go.
  const [isLoaded, setLoaded] = useState(false);
  useImperativeHandle(ref, () => root.current!);
  useLayoutEffect(() => {
    // The editor makes what it cannot edit deaf to the pointer, and the tile has controls.
    root.current!.closest('[data-slate-void]')?.removeAttribute('contenteditable');
  }, []);

  const classes = [
    'umbrine-attachment-item image-attachment-item',
    isLoaded && 'loaded',
    className,
  ];
  return (
    <div
      {...elementAttributes(others)}
      ref={root}
      role="group"
      aria-label={displayName}
      className={classes.filter(Boolean).join(' ')}
      draggable={draggable}
    >
      <div>
        <ProgressBar download={download} />
        <ActionButton
          download={download}
          icons={ICONS}
          isMask={false}
          onSave={onSaveAttachment}
          onRemove={onRemoveAttachment}
        />
        <div
          className="file-preview"
          onDoubleClick={onOpenAttachment}
          onContextMenu={() => showMenuOfTile({ open: onOpenAttachment, save: onSaveAttachment })}
        >
          <div className="file-name-container">
            <div className="file-name" title={displayName}>
              {displayName}
            </div>
          </div>
          {(download?.percent ?? 100) <= PLACEHOLDER_PERCENT ? (
            <div style={{ position: 'relative', width: '100%', height: 100 }}>
              <Spinner visible />
            </div>
          ) : (
            <img
              alt=""
              src={addressOf(filePath, download)}
              draggable={draggable}
              width={imgProps?.width || undefined}
              height={imgProps?.height || undefined}
              onLoad={() => setLoaded(true)}
            />
          )}
        </div>
      </div>
      <div
        className="resizer"
        onMouseDown={event => resizeImage(root.current!, event.nativeEvent, onResized)}
      >
        <ResizeGlyph />
      </div>
    </div>
  );
}
ImageAttachmentItem.displayName = 'ImageAttachmentItem';
ImageAttachmentItem.containerRequired = false;

/** Another address for each step, so that the browser looks again. */
function addressOf(filePath?: string | null, download?: Download | null): string | undefined {
  // Without a path the picture gets no `src` at all.
  if (!filePath) return undefined;
  // No download counts as complete. At 40 percent "a.png" becomes "a.png?percent=40", and at 100
  // it is "a.png" again, which makes the browser load the whole picture.
  const percent = download?.percent ?? 100;
  return percent < 100 ? `${filePath}?percent=${percent}` : filePath;
}

function ResizeGlyph() {
  return (
    <svg width="12" height="12" viewBox="0 0 12 12" fill="none" stroke="currentColor">
      <path d="M4.5 1.5h-3v3M1.5 1.5l9 9M7.5 10.5h3v-3" strokeWidth="1.5" strokeLinecap="round" />
    </svg>
  );
}
