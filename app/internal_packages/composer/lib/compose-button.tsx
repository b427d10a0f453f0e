import { RetinaImg } from 'quenby-component-kit';
import { Actions, localized } from 'quenby-exports';

/** Begins a new message. */
export function ComposeButton() {
  const name = localized('Compose new message');
  return (
    <button
      className="btn btn-toolbar item-compose"
      title={name}
      aria-label={name}
      // Many people press each button twice, and want one letter.
      onClick={({ detail }) => detail < 2 && Actions.composeNewBlankDraft()}
    >
      <RetinaImg name="toolbar-compose.png" mode={RetinaImg.Mode.ContentIsMask} aria-hidden />
    </button>
  );
}
ComposeButton.displayName = 'ComposeButton';
