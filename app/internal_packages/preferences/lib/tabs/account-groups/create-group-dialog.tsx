/*
 * Asks for the name of a new account group in a small form. Saving closes the dialog and hands the
 * trimmed name to `onCreate`, while Cancel only closes it.
 */
import { Actions, localized } from 'quenby-exports';
import { useState, type FormEvent } from 'react';

interface CreateGroupDialogProps {
  readonly onCreate: (name: string) => void;
}

export function CreateGroupDialog({ onCreate }: CreateGroupDialogProps) {
  const [typed, setTyped] = useState('');
  // Spaces alone leave nothing, which disables Save. As Save is the form's submit button, Enter
  // does not submit then either.
  const name = typed.trim();
  const create = (event: FormEvent) => {
    // Otherwise the browser would submit the form itself and load a page.
    event.preventDefault();
    Actions.closeModal();
    onCreate(name);
  };
  const placeholder = localized('Group name');
  return (
    <form className="preferences-dialog" onSubmit={create}>
      <h2>{localized('Create New Group')}</h2>
      <p>{localized('Enter a name for the new account group.')}</p>
      <input
        type="text"
        aria-label={placeholder}
        placeholder={placeholder}
        dir="auto"
        value={typed}
        onChange={event => setTyped(event.target.value)}
      />
      <footer>
        <button type="button" className="btn" onClick={() => Actions.closeModal()}>
          {localized('Cancel')}
        </button>
        <button className="btn btn-emphasis" disabled={!name}>
          {localized('Save')}
        </button>
      </footer>
    </form>
  );
}
