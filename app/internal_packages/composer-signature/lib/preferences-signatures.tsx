/*
 * Shows the preferences page for signatures: a list to add, rename, select and delete them, and an
 * editor for the selected one. What it shows is read from the stores, and changes made in the list
 * go out as actions, so the page redraws when the stores have taken them in. A new signature
 * starts from the selected one or, if there is none, from the name and address of an account.
 */
import { EditableList, useStores } from 'quenby-component-kit';
import {
  AccountStore,
  Actions,
  FocusedPerspectiveStore,
  SignatureStore,
  Utils,
  isDeletionWanted,
  localized,
  type Signature,
} from 'quenby-exports';
import { RenderSignatureData } from './render-signature-data';
import { SignatureEditor } from './signature-editor';
import { DEFAULT_TEMPLATE } from './signature-templates';

/** The person's signatures, and all about the one that is selected. */
export function PreferencesSignatures() {
  const { signatures, selected, defaults, senders } = useStores(
    [SignatureStore, AccountStore],
    () => ({
      signatures: Object.values(SignatureStore.getSignatures()),
      selected: SignatureStore.selectedSignature(),
      defaults: SignatureStore.getDefaults(),
      senders: AccountStore.aliases(),
    }),
  );
  // The key on the editor ties it to one signature: selecting another mounts a new editor, so no
  // half-typed state is carried over.
  return (
    <div className="preferences-signatures">
      <EditableList<Signature>
        className="signature-list"
        showEditIcon
        items={signatures}
        itemContent={({ title }) => title}
        selected={selected}
        onSelectItem={({ id }) => Actions.selectSignature(id)}
        onCreateItem={() => addSignature(selected)}
        onDeleteItem={removeSignature}
        onItemEdited={(title, signature) =>
          Actions.upsertSignature({ ...signature, title }, signature.id)
        }
      />
      <SignatureEditor
        key={selected?.id ?? ''}
        signature={selected}
        defaults={defaults}
        senders={senders}
      />
    </div>
  );
}
PreferencesSignatures.displayName = 'PreferencesSignatures';

/**
 * Resolves to the person's answer; the action goes out only after a yes.
 */
async function removeSignature(signature: Signature): Promise<boolean> {
  const isWanted = await isDeletionWanted(localized('Delete “%@”', signature.title));
  if (isWanted) Actions.removeSignature(signature);
  return isWanted;
}

/** Like the selected one: most people want the same with a few words changed. */
function addSignature(selected: Signature | undefined) {
  // Made here because the same id is needed twice: to add the signature and then to select it.
  const id = Utils.generateTempId();
  const { data, body } = selected ?? firstOfPerson();
  Actions.upsertSignature({ id, title: localized('Untitled'), data, body }, id);
  Actions.selectSignature(id);
}

function firstOfPerson(): Pick<Signature, 'data' | 'body'> {
  const [shown] = FocusedPerspectiveStore.current().accountIds;
  // If the current perspective names no account, or one that is not found, the first account is
  // taken. With no account at all, name and address are empty strings.
  const account = (shown && AccountStore.accountForId(shown)) || AccountStore.accounts()[0];
  const { name = '', emailAddress: email = '' } = account ?? {};
  const data = { templateName: DEFAULT_TEMPLATE, name, email };
  return { data, body: RenderSignatureData(data) };
}
