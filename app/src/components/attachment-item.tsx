import { type DragEvent, type KeyboardEvent } from 'react';
import { localized } from '../intl';
import { isBrowser } from '../platform/current-platform';
import { prepareFileForDrag } from '../platform/dragged-file';
import { ActionButton } from './attachment-tiles/action-button';
import { dragAttachment } from './attachment-tiles/drag-attachment';
import { ProgressBar } from './attachment-tiles/progress-bar';
import {
  elementAttributes,
  showMenuOfTile,
  type AttachmentTileProps,
  type TileActions,
} from './attachment-tiles/tile-props';
import { Flexbox } from './flexbox';
import { pressable } from './pressable';
import { RetinaImg } from './retina-img';

export interface AttachmentItemProps extends AttachmentTileProps {
  readonly contentType?: string | null;
  readonly displaySize?: string;
  /** A picture for the kind of file, such as "file-pdf.png". */
  readonly fileIconName?: string;
  /** Can be reached with the keyboard. */
  readonly focusable?: boolean;
  readonly onPreviewAttachment?: () => void;
}

const ICONS = { remove: 'remove-attachment.png', save: 'icon-attachment-download.png' };

/** One attachment: what it is, how large, and what can be done with it. */
export function AttachmentItem(props: AttachmentItemProps) {
  const { filePath, contentType, displayName, displaySize, fileIconName, ...rest } = props;
  const { onOpenAttachment, onPreviewAttachment, onSaveAttachment, onRemoveAttachment, ...more } =
    rest;
  const { download, draggable = true, focusable, className, ref, ...others } = more;
  return (
    <div
      {...elementAttributes(others)}
      ref={ref}
      role="group"
      aria-label={displayName}
      className={['umbrine-attachment-item file-attachment-item', className]
        .filter(Boolean)
        .join(' ')}
      draggable={draggable}
      tabIndex={focusable ? 0 : undefined}
      onMouseDownCapture={() => draggable && filePath && prepareFileForDrag(filePath, filePath)}
      onDragStart={event => dragFile(event, { contentType, filePath })}
      // Where one click does something, two would do both.
      onDoubleClick={others.onClick ? undefined : onOpenAttachment}
      onKeyDown={
        focusable
          ? event => hearKey(event, { open: onOpenAttachment, preview: onPreviewAttachment })
          : undefined
      }
      onContextMenu={() =>
        showMenuOfTile({
          open: onOpenAttachment,
          preview: onPreviewAttachment,
          save: onSaveAttachment,
          remove: onRemoveAttachment,
        })
      }
    >
      <div className="inner">
        <ProgressBar download={download} />
        <Flexbox direction="row" style={{ alignItems: 'center' }}>
          <div className="file-info-wrap">
            <RetinaImg
              className="file-icon"
              name={fileIconName}
              fallback="file-fallback.png"
              mode={RetinaImg.Mode.ContentPreserve}
            />
            <span className="file-name" dir="auto" title={displayName}>
              {displayName}
            </span>
            <span className="file-size">{displaySize && <bdi>({displaySize})</bdi>}</span>
          </div>
          {onPreviewAttachment && (
            <span
              className="file-action-icon quicklook"
              title={localized('Preview')}
              aria-label={localized('Preview')}
              {...pressable(event => {
                event.preventDefault();
                event.stopPropagation();
                onPreviewAttachment();
              })}
            >
              <RetinaImg name="attachment-quicklook.png" mode={RetinaImg.Mode.ContentIsMask} />
            </span>
          )}
          <ActionButton
            download={download}
            icons={ICONS}
            isMask
            onSave={onSaveAttachment}
            onRemove={onRemoveAttachment}
          />
        </Flexbox>
      </div>
    </div>
  );
}
AttachmentItem.displayName = 'AttachmentItem';
AttachmentItem.containerRequired = false;

function hearKey(event: KeyboardEvent<HTMLElement>, { open, preview }: TileActions): void {
  const act = { Enter: open, ' ': preview }[event.key];
  if (act) {
    event.preventDefault();
    // The window has shortcuts on both keys.
    event.stopPropagation();
    act();
  } else if (event.key === 'Escape') {
    event.currentTarget.blur();
  }
}

function dragFile(
  event: DragEvent<HTMLElement>,
  { contentType, filePath }: Pick<AttachmentItemProps, 'contentType' | 'filePath'>,
): void {
  if (isBrowser()) return;
  if (!filePath) {
    event.preventDefault();
    return;
  }
  dragAttachment(event.dataTransfer, filePath, contentType);

  const icon = event.currentTarget.querySelector<HTMLImageElement>('.file-icon');
  if (!icon) return;
  const { width, height } = icon.getBoundingClientRect();
  const scale = window.devicePixelRatio === 2 ? 0.5 : 1;
  event.dataTransfer.setDragImage(icon, height * scale, width * scale);
}
