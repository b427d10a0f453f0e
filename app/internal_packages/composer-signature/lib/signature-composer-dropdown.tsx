/*
 * Lets a person choose the signature of a draft, and replaces it when the draft gets another
 * sender. Both ways end in `sign`, which rewrites the body through the editing session. To find
 * the present signature, the menu looks into the editor's document and the sender change into the
 * body's text. Plain text drafts get neither the button nor a signature.
 */
import { ButtonDropdown, Menu, RetinaImg, useStores } from 'quenby-component-kit';
import {
  Actions,
  SignatureStore,
  localized,
  type DraftEditingSession,
  type Signature,
} from 'quenby-exports';
import { useEffect, useRef } from 'react';
import { applySignature, currentSignatureId, currentSignatureIdInDocument } from './signature-text';

interface SignatureComposerDropdownProps {
  readonly draft: NonNullable<ReturnType<DraftEditingSession['draft']>>;
  readonly session: DraftEditingSession;
  readonly draftFromEmail?: string;
}

/** Chooses another signature for one draft, and takes the one of each address that it moves to. */
export function SignatureComposerDropdown(props: SignatureComposerDropdownProps) {
  // Stands before the early return, because React needs the same hooks in the same order on each
  // render.
  useSignatureOfSender(props);
  if (props.draft.plaintext) return null;
  return (
    <ButtonDropdown
      className="signature-button-dropdown"
      bordered={false}
      attachment="right"
      closeOnMenuClick
      primaryTitle={localized('Signature')}
      primaryItem={
        <RetinaImg name="top-signature-dropdown.png" mode={RetinaImg.Mode.ContentIsMask} />
      }
      menu={<SignatureMenu {...props} />}
    />
  );
}
SignatureComposerDropdown.displayName = 'SignatureComposerDropdown';

/** Only there while it is open: nobody who types waits until the signature has been found. */
function SignatureMenu({ draft, session }: SignatureComposerDropdownProps) {
  const signatures = useStores([SignatureStore], () => SignatureStore.getSignatures());
  const currentId = currentSignatureIdInDocument(draft.bodyEditorState);
  return (
    <Menu<Signature>
      headerComponents={
        <Menu.Item
          content={localized('No signature')}
          checked={currentId === null}
          onMouseDown={() => sign(session)}
        />
      }
      items={Object.values(signatures)}
      itemKey={({ id }) => id}
      itemContent={({ title }) => title}
      itemChecked={({ id }) => id === currentId}
      onSelect={signature => sign(session, signature)}
      footerComponents={
        <Menu.Item content={localized('Edit Signatures...')} onMouseDown={editSignatures} />
      }
    />
  );
}

function useSignatureOfSender({ session, draftFromEmail }: SignatureComposerDropdownProps) {
  // Starts with the sender of the first render, so opening a draft signs nothing; only a later
  // change does.
  const former = useRef(draftFromEmail);
  useEffect(() => {
    if (former.current === draftFromEmail) return undefined;
    former.current = draftFromEmail;
    const signature = SignatureStore.signatureForEmail(draftFromEmail ?? '');
    // By then the draft has its new sender.
    const frame = requestAnimationFrame(() => {
      // Signed in another window already, where the person may be writing on.
      const isSigned = currentSignatureId(session.draft()?.body ?? '') === (signature?.id ?? null);
      // With no signature for the new sender, `signature` is undefined here and `sign` takes the
      // former one out.
      if (!isSigned) sign(session, signature);
    });
    // Drops the signing that is still waiting if the sender changes again or the dropdown goes
    // away before the frame.
    return () => cancelAnimationFrame(frame);
  }, [session, draftFromEmail]);
}

function sign(session: DraftEditingSession, signature?: Signature) {
  // Asked for anew, since the draft may have changed since the render, be gone, or be plain text
  // by now.
  const draft = session.draft();
  if (!draft || draft.plaintext) return;
  session.changes.add({ body: applySignature(draft.body, signature) });
}

function editSignatures() {
  // Has to equal the `TAB_ID` under which `main.ts` registers the tab.
  Actions.switchPreferencesTab('Signatures');
  Actions.openPreferences();
}
