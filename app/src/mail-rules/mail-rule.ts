/** One test of a rule. */
export interface RuleCondition {
  /** Of a template in `ConditionTemplates`. */
  readonly templateKey: string;
  /** Missing where the template offers none. */
  readonly comparatorKey?: string;
  readonly value?: string | null;
  /** The name of the header that a "header" condition is about. */
  readonly field?: string;
}

/** One thing that a rule does. */
export interface RuleAction {
  /** Of a template in `ActionTemplatesForAccount`. */
  readonly templateKey: string;
  /** What it is done with: the id of a folder or label, or an address. */
  readonly value?: string | null;
}

/** What the person wants to happen to new mail of an account. Kept and exchanged as JSON. */
export interface MailRule {
  /** Stays the same on all the person's computers. */
  readonly id: string;
  readonly name: string;
  readonly conditionMode: ConditionMode;
  readonly conditions: readonly RuleCondition[];
  /** In the order in which they are done. */
  readonly actions: readonly RuleAction[];
  readonly disabled: boolean;
  /** Why the client has switched the rule off. */
  readonly disabledReason?: string | null;
  readonly accountId: string;
}

export const ConditionMode = { Any: 'any', All: 'all' } as const;
export type ConditionMode = (typeof ConditionMode)[keyof typeof ConditionMode];
