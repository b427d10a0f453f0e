export const ENABLED = 'core.composing.grammarCheck';
const LANGUAGE = 'core.composing.grammarCheckLanguage';
const DISABLED_RULES = 'core.composing.grammarCheckDisabledRules';

export const isCheckEnabled = () => Boolean(AppEnv.config.get(ENABLED));

/** "auto": the service finds out. */
export const checkedLanguage = (): string => AppEnv.config.get(LANGUAGE) || 'auto';

/** What the person does not want to hear of again. */
export function disabledRules(): string[] {
  const ids: string = AppEnv.config.get(DISABLED_RULES) ?? '';
  return ids
    .split(',')
    .map(id => id.trim())
    .filter(Boolean);
}

export function saveDisabledRules(ids: readonly string[]): void {
  AppEnv.config.set(DISABLED_RULES, ids.join(','));
}
