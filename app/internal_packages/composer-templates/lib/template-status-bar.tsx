import { ComposerSupport } from 'quenby-component-kit';
import { localized, type EditedDraft } from 'quenby-exports';

/** Says how to fill in a draft, as long as it has something to fill in. */
export function TemplateStatusBar({ draft }: { readonly draft: EditedDraft }) {
  if (draft.plaintext || !ComposerSupport.hasTemplateField(draft.bodyEditorState)) return null;
  return (
    <div className="template-status-bar">
      {localized(
        'Press "tab" to quickly move between the blanks - highlighting will not be visible to recipients.',
      )}
    </div>
  );
}
TemplateStatusBar.displayName = 'TemplateStatusBar';
