/*
 * Draws a small toolbar with one entry for each optional field that is not shown yet, and one that
 * moves the draft to its own window. It keeps no state: the owner passes the shown fields and is
 * told through callbacks what was pressed, so an entry goes away once the owner counts its field
 * as shown.
 */
import { RetinaImg, RovingTabIndexToolbar, pressable } from 'quenby-component-kit';
import { PoppedOutDrafts, localized } from 'quenby-exports';
import { Fields, type Field } from './fields';

interface ComposerHeaderActionsProps {
  readonly headerMessageId: string;
  readonly enabledFields: readonly Field[];
  readonly onShowAndFocusField: (field: Field) => void;
  readonly onPopOut: () => void;
}

/**
 * The order here is the order of the entries. To and From are missing, so they are not offered. A
 * field added here needs a name in the component below as well.
 */
const HIDEABLE = [Fields.Cc, Fields.Bcc, Fields.ReplyTo, Fields.Subject] as const;

/** Offers the fields that are hidden, and a window for the draft. */
export function ComposerHeaderActions(props: ComposerHeaderActionsProps) {
  const { headerMessageId, enabledFields, onShowAndFocusField, onPopOut } = props;
  const names = {
    [Fields.Cc]: localized('Cc'),
    [Fields.Bcc]: localized('Bcc'),
    [Fields.ReplyTo]: localized('Reply-To'),
    [Fields.Subject]: localized('Subject'),
  };
  // Offered neither in a composer window nor while the draft is already popped out, where a second
  // window would make no sense.
  const canPopOut =
    !AppEnv.isComposerWindow() && !PoppedOutDrafts.isDraftPoppedOut(headerMessageId);
  const popOut = localized('Popout composer…');
  return (
    <RovingTabIndexToolbar
      className="composer-header-actions"
      label={localized('Composer header actions')}
    >
      {HIDEABLE.filter(field => !enabledFields.includes(field)).map(field => (
        <span
          key={field}
          className={`action show-${field}`}
          {...pressable(() => onShowAndFocusField(field))}
        >
          {names[field]}
        </span>
      ))}
      {canPopOut && (
        <span
          className="action show-popout"
          title={popOut}
          aria-label={popOut}
          {...pressable(onPopOut)}
        >
          <RetinaImg name="composer-popout.png" mode={RetinaImg.Mode.ContentIsMask} />
        </span>
      )}
    </RovingTabIndexToolbar>
  );
}
ComposerHeaderActions.displayName = 'ComposerHeaderActions';
