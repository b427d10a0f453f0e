/*
 * Draws a composer button that opens the template popover, placed by the button's own rectangle at
 * the moment of the click. The popover gets just the message id, so the store looks the draft up
 * itself when a template is chosen.
 */
import { RetinaImg } from 'quenby-component-kit';
import { Actions, localized, type EditedDraft } from 'quenby-exports';
import { TemplatePopover } from './template-popover';

interface TemplatePickerProps {
  readonly draft: EditedDraft;
  readonly headerMessageId: string;
}

/** Opens the person's templates below a draft. */
export function TemplatePicker({ draft, headerMessageId }: TemplatePickerProps) {
  // Templates are HTML, so a plain-text draft gets no button, just as TemplateStatusBar shows
  // nothing for one.
  if (draft.plaintext) return null;
  return (
    <button
      type="button"
      className="btn btn-toolbar btn-templates"
      tabIndex={-1}
      title={localized('Quick Reply')}
      aria-label={localized('Quick Reply')}
      onClick={({ currentTarget }) =>
        Actions.openPopover(<TemplatePopover headerMessageId={headerMessageId} />, {
          originRect: currentTarget.getBoundingClientRect(),
          direction: 'up',
        })
      }
    >
      <RetinaImg
        url="quenby://composer-templates/assets/icon-composer-templates@2x.png"
        mode={RetinaImg.Mode.ContentIsMask}
      />
      <RetinaImg name="icon-composer-dropdown.png" mode={RetinaImg.Mode.ContentIsMask} />
    </button>
  );
}
TemplatePicker.displayName = 'TemplatePicker';
