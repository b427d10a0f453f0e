import { HAS_HOSTED_SERVICE, type SchemaNode } from 'quenby-exports';

/** The hosted service counts who reads a message, and checks the grammar. Without one they do nothing. */
const NEED_SERVICE = ['readReceipts', 'linkTracking', 'grammarCheck', 'grammarCheckLanguage'];

/** Without the settings that mean nothing here. */
export function composingSchemaFor(composing: SchemaNode): SchemaNode {
  // The grammar checker keeps there what it must not find again.
  const hidden = ['grammarCheckDisabledRules', ...(HAS_HOSTED_SERVICE ? [] : NEED_SERVICE)];
  const shown = Object.entries(composing.properties!).filter(([key]) => !hidden.includes(key));
  return { ...composing, properties: Object.fromEntries(shown) };
}
