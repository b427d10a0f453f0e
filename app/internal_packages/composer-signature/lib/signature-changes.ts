import {
  Actions,
  InlineStyleTransformer,
  Platform,
  SignatureStore,
  localized,
  type Signature,
  type SignatureData,
} from 'quenby-exports';
import { RenderSignatureData } from './render-signature-data';
import { SIGNATURE_TEMPLATES, templateNamed } from './signature-templates';

/**
 * What was last done to the text of each signature, by id. Some changes take a moment, and must not
 * undo what has been done since.
 */
const newestChanges = new Map<string, object>();

const signatureWithId = (id: string): Signature | undefined => SignatureStore.getSignatures()[id];

/** Sets one field. With a template, the signature is then drawn anew. */
export async function changeData(
  id: string,
  key: keyof SignatureData,
  value: string,
): Promise<void> {
  const former = signatureWithId(id);
  if (!former) return;
  const endsOwnHTML = key === 'templateName' && value && !former.data.templateName;
  if (endsOwnHTML && !isFromTemplate(former) && !(await mayOverwriteHTML())) return;

  const signature = signatureWithId(id);
  if (!signature) return;
  newestChanges.delete(id);
  const data = { ...signature.data, [key]: value };
  const body = templateNamed(data.templateName) ? RenderSignatureData(data) : signature.body;
  Actions.upsertSignature({ ...signature, data, body }, id);
}

/** Takes HTML that the person has typed. Mail programs ignore style sheets, so its rules move. */
export async function changeHTML(id: string, html: string): Promise<void> {
  const change = {};
  newestChanges.set(id, change);
  const body = await InlineStyleTransformer.run(html).catch(() => html);
  const signature = signatureWithId(id);
  if (newestChanges.get(id) !== change || !signature) return;
  newestChanges.delete(id);
  Actions.upsertSignature({ ...signature, body }, id);
}

function isFromTemplate({ data, body }: Signature): boolean {
  return Object.keys(SIGNATURE_TEMPLATES).some(
    templateName => RenderSignatureData({ ...data, templateName }) === body,
  );
}

async function mayOverwriteHTML(): Promise<boolean> {
  const { response } = await Platform.dialogBridge.showMessageBox({
    type: 'warning',
    buttons: [localized('Cancel'), localized('Continue')],
    defaultId: 1,
    cancelId: 0,
    message: localized('Revert custom HTML?'),
    detail: localized(
      "Switching back to a signature template will overwrite the custom HTML you've entered.",
    ),
  });
  return response === 1;
}
