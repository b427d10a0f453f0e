/** What the person can build rules of, for everybody who shows or reads them. */
export { ActionTemplates, ActionTemplatesForAccount } from './action-templates';
export { ConditionTemplates, ConditionTemplatesForAccount } from './condition-templates';
export { ConditionMode } from './mail-rule';
export { asksForHeaders } from './rule-headers';
