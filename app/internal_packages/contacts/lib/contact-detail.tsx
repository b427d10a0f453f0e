import { RetinaImg, ScrollRegion, useStores } from 'quenby-component-kit';
import {
  Actions,
  FocusedContentStore,
  SyncbackContactTask,
  WorkspaceStore,
  closeByGoingBack,
  localized,
  type Contact,
} from 'quenby-exports';
import { useEffect, useMemo, useState } from 'react';
import { accountInView } from './account-in-view';
import { ContactDetailEdit } from './contact-detail-edit';
import { ContactDetailRead } from './contact-detail-read';
import type { ContactFormData } from './contact-form-data';
import { apply, parse } from './contact-info-mapping';
import { Store } from './contacts-window-store';
import { emptyContactForAccountId } from './empty-contact';
import { isFormUnsaved, mayLeaveForm, typedContact } from './unsaved-form';
import { useWholeContact } from './whole-contacts';

const STORES = [Store, FocusedContentStore, WorkspaceStore];
/** Keeps the keys, also after a press beside the fields. The list would open another contact instead. */
const FORM = { 'data-isform': true, tabIndex: -1 };

/** The contact that is open, or the form for it. */
export function ContactDetail() {
  const { shownId, editing, isCompact } = useStores(STORES, () => ({
    shownId: idOfShown(),
    editing: Store.editing(),
    isCompact: WorkspaceStore.isCompactLayout(),
  }));
  // Who opens another contact is asked first, if there is something to save.
  const openId = editing && editing !== 'new' ? editing : shownId;
  const stored = useWholeContact(openId);
  const [known, setKnown] = useState(stored);
  if (stored && stored !== known) setKnown(stored);
  // A telephone may delete it while somebody writes in its form. To save what was typed brings it back.
  const contact = stored ?? (isFormUnsaved() && known?.id === editing ? known : null);
  useEffect(() => {
    // Read anew: whoever opens a form has changed the focus just before.
    const focusedId = FocusedContentStore.focusedId('contact');
    if (!editing || editing === (focusedId ?? 'new')) return;
    if (!isFormUnsaved()) {
      Store.setEditing(false);
      return;
    }
    // The contact itself has gone, and nobody asks for the form's place.
    if (!focusedId) return;
    void mayLeaveForm().then(mayLeave => {
      if (mayLeave) Store.setEditing(false);
      else Actions.setFocus({ collection: 'contact', item: editing === 'new' ? null : contact });
    });
  }, [shownId, editing]);
  useEffect(() => {
    // Whoever only looks at another view goes on editing.
    if (!editing) typedContact.keep(undefined);
  }, [editing]);
  const coversList = isCompact && Boolean(shownId || editing);
  useEffect(() => (coversList ? closeByGoingBack(() => void goBack()) : undefined), [coversList]);
  return (
    <div className="contact-detail" {...(editing && FORM)}>
      {isCompact && <BackBar />}
      {editing === 'new' ? (
        <NewContact />
      ) : !openId ? (
        <div className="contact-detail-empty">{localized('No contact selected.')}</div>
      ) : !contact ? null : editing === contact.id ? (
        <ContactEditor key={contact.id} contact={contact} />
      ) : (
        <ShownContact contact={contact} />
      )}
    </div>
  );
}
ContactDetail.displayName = 'ContactDetail';
ContactDetail.containerStyles = { minWidth: 360, maxWidth: 999999 };

/** Not one that the search or the perspective keeps out of the list. */
function idOfShown(): string | undefined {
  const id = FocusedContentStore.focusedId('contact');
  // Who looks somebody up while editing keeps what was typed.
  if (!id || id === Store.editing()) return id;
  return Store.listSource().getById(id)?.id;
}

async function goBack() {
  if (!(await mayLeaveForm())) return;
  if (Store.editing()) Store.setEditing(false);
  Actions.setFocus({ collection: 'contact', item: null });
}

function BackBar() {
  return (
    <button
      type="button"
      className="contact-back"
      title={localized('Back')}
      aria-label={localized('Back')}
      onClick={() => void goBack()}
    >
      <RetinaImg className="way-back" name="sheet-back.png" mode={RetinaImg.Mode.ContentIsMask} />
      {localized('Contacts')}
    </button>
  );
}

function ShownContact({ contact }: { readonly contact: Contact }) {
  const groups = useStores([Store], () => Store.groups());
  const { data, metadata } = useMemo(() => parse(contact), [contact]);
  return (
    <ScrollRegion className="contact-scroll">
      <ContactDetailRead contact={contact} data={data} metadata={metadata} groups={groups} />
    </ScrollRegion>
  );
}

function NewContact() {
  const [contact] = useState(() => {
    const account = accountInView();
    return account ? emptyContactForAccountId(account.id) : null;
  });
  return contact && <ContactEditor contact={contact} />;
}

/** A new version of the contact replaces only what the person has not touched. */
function ContactEditor({ contact }: { readonly contact: Contact }) {
  const key = contact.id || 'new';
  const [begun] = useState(() => {
    const typed = typedContact.get();
    return typed?.key === key ? typed : undefined;
  });
  const [changes, setChanges] = useState<ContactFormData>(begun?.changes ?? {});
  /** What the person has touched, as it was before. */
  const [former, setFormer] = useState<ContactFormData>(begun?.former ?? {});
  const unedited = useMemo(() => parse(contact).data, [contact]);
  const data = { ...unedited, ...changes };
  useEffect(() => {
    const isUnsaved = Object.keys(changes).length > 0;
    typedContact.keep(isUnsaved ? { key, changes, former } : undefined);
  }, [changes, former]);
  const change = (changed: ContactFormData) => {
    const touched = Object.keys(changed).map(field => [field, Reflect.get(data, field)]);
    setFormer(earlier => ({ ...Object.fromEntries(touched), ...earlier }));
    setChanges(earlier => ({ ...earlier, ...changed }));
  };
  const save = () => {
    // A telephone number that came meanwhile is missing in the form, and was not deleted by the person.
    const begun = apply(contact, { ...unedited, ...former });
    const changed = apply(begun, { ...parse(begun).data, ...changes });
    const { accountId } = contact;
    Actions.queueTask(
      contact.id
        ? SyncbackContactTask.forUpdating({ contact: changed, base: begun.info?.vcf })
        : SyncbackContactTask.forCreating({ contact: changed, accountId }),
    );
    if (!contact.id) Store.showNewCardOf(accountId);
    Store.setEditing(false);
  };
  return (
    <>
      <ScrollRegion className="contact-scroll">
        <ContactDetailEdit contact={contact} data={data} onChange={change} />
      </ScrollRegion>
      <footer className="contact-edit-footer">
        <button type="button" className="btn" onClick={() => Store.setEditing(false)}>
          {localized('Cancel')}
        </button>
        <button type="button" className="btn btn-emphasis" onClick={save}>
          {localized('Save Changes')}
        </button>
      </footer>
    </>
  );
}
