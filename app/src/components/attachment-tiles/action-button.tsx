import { localized } from '../../intl';
import { pressable } from '../pressable';
import { RetinaImg } from '../retina-img';
import type { Download } from './tile-props';

interface ActionButtonProps {
  readonly download?: Download | null;
  /** Names of the pictures, drawn as masks or as they are. */
  readonly icons: { readonly remove: string; readonly save: string };
  readonly isMask: boolean;
  readonly onSave?: () => void;
  readonly onRemove?: () => void;
}

/** Removes the attachment where that is possible, and saves it elsewhere. */
export function ActionButton({ download, icons, isMask, onSave, onRemove }: ActionButtonProps) {
  const isDownloading = download?.state === 'downloading';
  const label = onRemove
    ? localized('Remove')
    : isDownloading
      ? localized('Cancel')
      : localized('Download');
  return (
    <span
      className="file-action-icon"
      title={label}
      aria-label={label}
      {...pressable(event => {
        event.stopPropagation();
        if (onRemove) onRemove();
        // There is nothing yet that could stop a download.
        else if (!isDownloading) onSave?.();
      })}
    >
      <RetinaImg
        name={onRemove || isDownloading ? icons.remove : icons.save}
        mode={isMask ? RetinaImg.Mode.ContentIsMask : RetinaImg.Mode.ContentPreserve}
      />
    </span>
  );
}
