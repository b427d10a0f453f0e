import { mayDiscardChanges, TypedForm } from 'quenby-exports';
import type { ContactFormData } from './contact-form-data';

interface TypedContact {
  /** Whose form it is: an id, or "new". */
  readonly key: string;
  readonly changes: ContactFormData;
  /** What the person has touched, as it was before. */
  readonly former: ContactFormData;
}

/** What the person has typed into the form and not saved. */
export const typedContact = new TypedForm<TypedContact>();

export const isFormUnsaved = () => typedContact.get() !== undefined;

/** Whether the form may go, for whatever takes its place. */
export const mayLeaveForm = async () => !isFormUnsaved() || mayDiscardChanges();
