import * as ExtensionRegistry from '../../registries/extension-registry';
import type { Contact } from '../models/contact';
import type { Message } from '../models/message';

/**
 * The draft's body as the composer's extensions want it to go out: with a signature, or with links
 * that are tracked. The draft itself stays as it is.
 *
 * @param recipient when each recipient gets a body of their own
 */
export function applyExtensionTransforms(draft: Message, recipient?: Contact): string {
  const body = draft.body ?? '';
  try {
    return draft.plaintext
      ? transformedText(draft, recipient)
      : transformedHtml(body, draft, recipient);
  } finally {
    draft.body = body;
  }
}

function transformedText(draft: Message, recipient?: Contact): string {
  for (const extension of ExtensionRegistry.Composer.extensions()) {
    extension.applyTransformsForSending?.({ draft, recipient });
  }
  return draft.body ?? '';
}

function transformedHtml(body: string, draft: Message, recipient?: Contact): string {
  // A document that is never shown runs no scripts and loads nothing.
  const inert = document.implementation.createHTMLDocument();
  const draftBodyRootNode = inert.createElement('root');
  inert.body.append(draftBodyRootNode);
  draftBodyRootNode.innerHTML = body;
  for (const extension of ExtensionRegistry.Composer.extensions()) {
    extension.applyTransformsForSending?.({ draft, draftBodyRootNode, recipient });
    if ((draft.body ?? '') !== body) {
      throw new Error(
        'applyTransformsForSending should modify the HTML body DOM (draftBodyRootNode) not the draft.body.',
      );
    }
  }
  return draftBodyRootNode.innerHTML;
}
