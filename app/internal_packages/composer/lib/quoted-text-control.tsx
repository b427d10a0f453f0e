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
      onMouseDown={event => {
        // The editor below would take the focus.
        event.preventDefault();
        event.stopPropagation();
        onUnhide();
      }}
    >
      •••
    </a>
  );
}
QuotedTextControl.displayName = 'QuotedTextControl';
