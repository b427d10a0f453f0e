import { localized } from 'quenby-exports';
import { pressable } from 'quenby-component-kit';

interface QuotedTextControlProps {
  readonly quotedTextPresent: boolean;
  readonly quotedTextHidden: boolean;
  readonly onUnhide: () => void;
}

/** Shows what is quoted below the text, while that is folded away. */
export function QuotedTextControl(props: QuotedTextControlProps) {
  const { quotedTextPresent, quotedTextHidden, onUnhide } = props;
  if (!quotedTextPresent || !quotedTextHidden) return null;
  return (
    <a
      className="quoted-text-control"
      title={localized('Show or hide quoted text')}
      {...pressable(onUnhide)}
      // From the text, Tab leads to "Send".
      tabIndex={-1}
      onMouseDown={event => {
        // The editor below would take the focus.
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      •••
    </a>
  );
}
QuotedTextControl.displayName = 'QuotedTextControl';
