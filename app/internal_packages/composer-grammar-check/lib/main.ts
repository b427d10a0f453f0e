/*
 * Starts and stops the grammar check along with the plugin. Activation starts the store, hands it
 * to the plugin API and then listens to the setting and to drafts that are sent or destroyed. What
 * ends these subscriptions is kept in `stops`, which `deactivate` runs through and empties.
 */
import { HasTutorialTip } from 'quenby-component-kit';
import {
  Actions,
  ComponentRegistry,
  GrammarCheckPluginAPI,
  HAS_HOSTED_SERVICE,
  localized,
} from 'quenby-exports';
import { GrammarCheckStore } from './grammar-check-store';
import { GrammarCheckToggle } from './grammar-check-toggle';
import { ENABLED, isCheckEnabled } from './grammar-settings';

/**
 * Stays empty if `activate` returns early, so `deactivate` then has nothing to stop.
 */
let stops: readonly (() => void)[] = [];

export function activate(): void {
  // Nobody else checks texts. The button would turn on something that cannot work.
  if (!HAS_HOSTED_SERVICE) return;
  GrammarCheckStore.activate();
  GrammarCheckPluginAPI.setGrammarCheckStore(GrammarCheckStore);
  // Only switching off needs work here: marks that are already shown would otherwise stay.
  const setting = AppEnv.config.onDidChange(ENABLED, () => {
    if (!isCheckEnabled()) GrammarCheckPluginAPI.clearAllGrammarDecorations();
  });
  // `destroyDraft` may bring an id or a whole draft, so its listener reduces both to the id that
  // `forget` needs.
  stops = [
    Actions.sendDraft.listen(headerMessageId => forget(headerMessageId)),
    Actions.destroyDraft.listen(draft =>
      forget(typeof draft === 'string' ? draft : draft.headerMessageId),
    ),
    () => setting.dispose(),
  ];
  const toggle = HasTutorialTip(GrammarCheckToggle, {
    title: localized('Check your grammar'),
    instructions: localized(
      "Enable grammar checking to find writing issues as you compose. Text is sent to Quenby's LanguageTool service and is not stored.",
    ),
  });
  ComponentRegistry.register(toggle, { role: 'Composer:ActionButton' });
}

export function deactivate(): void {
  GrammarCheckPluginAPI.clearAllGrammarDecorations();
  GrammarCheckPluginAPI.clearGrammarCheckStore();
  for (const stop of stops) stop();
  stops = [];
  GrammarCheckStore.deactivate();
  ComponentRegistry.unregister(GrammarCheckToggle);
}

export function serialize(): void {}

function forget(draftId: string) {
  GrammarCheckStore.clearDraft(draftId);
  GrammarCheckPluginAPI.cleanupDraft(draftId);
}
