import * as ExtensionRegistry from '../../../registries/extension-registry';
import type { Message } from '../../models/message';

/**
 * Lets packages add to a draft before anybody sees it: a signature, for instance. One that fails must not keep
 * people from writing.
 */
export function prepareNewDraft(draft: Message): void {
  for (const extension of ExtensionRegistry.Composer.extensions()) {
    try {
      extension.prepareNewDraft?.({ draft });
    } catch (error) {
      const message = `${extension.name} could not add to a new draft`;
      AppEnv.reportError(new Error(message, { cause: error }));
    }
  }
}
