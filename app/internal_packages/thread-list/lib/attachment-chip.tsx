import { Actions, type File } from 'quenby-exports';

const LONGEST_TYPE = 4;

/** Opens one attachment of a conversation from the list. */
export function AttachmentChip({ file }: { readonly file: File }) {
  const name = file.displayName();
  return (
    <button
      className="attachment-chip"
      // Tab leaves the list at once, not by way of all its files.
      tabIndex={-1}
      title={name}
      onClick={event => {
        event.stopPropagation();
        Actions.fetchAndOpenFile(file);
      }}
    >
      <span className="type">
        {file.displayExtension().slice(0, LONGEST_TYPE).toUpperCase() || '?'}
      </span>
      <span className="name">{name}</span>
    </button>
  );
}
