import { RetinaImg } from 'quenby-component-kit';
import { Actions, localized, type Message } from 'quenby-exports';

interface DraftDeleteButtonProps {
  readonly selection: { items(): readonly Message[]; clear(): void };
}

/** Deletes the selected drafts. */
export function DraftDeleteButton({ selection }: DraftDeleteButtonProps) {
  return (
    <button
      className="btn btn-toolbar"
      style={{ order: -100 }}
      title={localized('Delete')}
      aria-label={localized('Delete')}
      onClick={() => {
        for (const draft of selection.items()) Actions.destroyDraft(draft);
        selection.clear();
      }}
    >
      <RetinaImg name="icon-composer-trash.png" mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}
DraftDeleteButton.displayName = 'DraftDeleteButton';
DraftDeleteButton.containerRequired = false;
