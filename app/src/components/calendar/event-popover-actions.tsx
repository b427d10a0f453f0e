import { localized } from '../../intl';

interface EventPopoverActionsProps {
  readonly onSave: () => void;
  readonly onCancel: () => void;
  readonly saveDisabled?: boolean;
  readonly saveLabel?: string;
}

export function EventPopoverActions(props: EventPopoverActionsProps) {
  const { onSave, onCancel, saveDisabled = false, saveLabel = localized('Save') } = props;
  return (
    <div className="event-popover-actions">
      <button type="button" tabIndex={0} className="btn" onClick={onCancel}>
        {localized('Cancel')}
      </button>
      <button
        type="button"
        tabIndex={0}
        className="btn btn-emphasis"
        disabled={saveDisabled}
        onClick={onSave}
      >
        {saveLabel}
      </button>
    </div>
  );
}
