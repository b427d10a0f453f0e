/*
 * Lays out the toolbar of a draft: the buttons of packages, attaching, deleting and sending.
 * Attaching and deleting are handed on as actions, while sending is left to SendActionButton,
 * which the owner of the bar can reach through a ref. Pressing the mouse on a button leaves the
 * focus in the text.
 */
import { RetinaImg, RovingTabIndexToolbar } from 'quenby-component-kit';
import { Actions, localized } from 'quenby-exports';
import type { MouseEvent, Ref } from 'react';
import { ActionBarPlugins } from './action-bar-plugins';
import type { DraftProps, IsValidDraft } from './draft-props';
import { isTextField } from './is-text-field';
import { SendActionButton } from './send-action-button';

interface ActionBarProps extends DraftProps {
  /**
   * Handed on both to the buttons of packages and to the send button, so they judge the draft by
   * the same check.
   */
  readonly isValidDraft: IsValidDraft;
  readonly sendButton: Ref<SendActionButton>;
}

/** What can be done with a draft, below its text. */
export function ActionBar({ draft, session, isValidDraft, sendButton }: ActionBarProps) {
  // Attaching names the draft by this id, whereas deleting passes the whole draft.
  const { headerMessageId } = draft;
  return (
    <footer className="composer-action-bar-wrap" data-tooltips-anchor onMouseDown={goOnWriting}>
      <div className="tooltips-container" />
      <RovingTabIndexToolbar
        className="composer-action-bar-content"
        label={localized('Composer Actions')}
      >
        <ActionBarPlugins draft={draft} session={session} isValidDraft={isValidDraft} />
        <button
          type="button"
          className="btn btn-toolbar btn-attach"
          title={localized('Attach File')}
          onClick={() => Actions.selectAttachment({ headerMessageId })}
        >
          <RetinaImg
            name="icon-composer-attachment.png"
            mode={RetinaImg.Mode.ContentIsMask}
            aria-hidden
          />
        </button>
        <div className="composer-action-bar-gap" />
        <button
          type="button"
          className="btn btn-toolbar btn-trash"
          style={{ order: 100 }}
          title={localized('Delete Draft')}
          onClick={() => Actions.destroyDraft(draft)}
        >
          <RetinaImg
            name="icon-composer-trash.png"
            mode={RetinaImg.Mode.ContentIsMask}
            aria-hidden
          />
        </button>
        <SendActionButton ref={sendButton} draft={draft} isValidDraft={isValidDraft} />
      </RovingTabIndexToolbar>
    </footer>
  );
}
ActionBar.displayName = 'ActionBar';

/** A pressed button would take the keys: what is typed next would be lost, and a space would press it again. */
function goOnWriting(event: MouseEvent) {
  // The press often lands on the picture inside a button, so the search goes up from the target.
  const isOnButton = (event.target as Element).closest('button') !== null;
  // Preventing the default of the press keeps the focus where it is, and the click still follows.
  // When no text field has the focus the button takes it as usual.
  if (isOnButton && isTextField(document.activeElement!)) event.preventDefault();
}
