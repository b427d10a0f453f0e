import * as ExtensionRegistry from '../../../registries/extension-registry';
import type { Message } from '../../models/message';

/** Lets packages add to a draft before anybody sees it: a signature, for instance. */
export function prepareNewDraft(draft: Message): void {
  for (const extension of ExtensionRegistry.Composer.extensions()) {
    extension.prepareNewDraft?.({ draft });
  }
}
