import type { MailRule, RuleAction } from '../mail-rules/mail-rule';
import { compileAction, type CompileContext } from './compile-action';
import { compileCondition } from './compile-condition';
import type { CompiledRule } from './compiled-rule';
import { canMoveTwice, MOVING_ONCE, movingOnce, PLAIN } from './moving-once';
import { Unsupported } from './unsupported';

export { FOLDER_UNKNOWN, type CompileContext } from './compile-action';

export interface CompiledRules {
  /** All that the server can do, in one script. */
  readonly script: string;
  readonly serverRuleIds: readonly string[];
  /** The enabled rules that are left to this computer. */
  readonly localRules: readonly { readonly id: string; readonly reason: string }[];
}

/** Writes the rules of one account for its mail server (RFC 5228). */
export function compileRulesToSieve(
  rules: readonly MailRule[],
  context: CompileContext,
): CompiledRules {
  const capabilities = new Set(context.capabilities.split(/\s+/));
  const compiled: CompiledRule[] = [];
  const serverRuleIds: string[] = [];
  const localRules: { id: string; reason: string }[] = [];
  for (const rule of rules.filter(({ disabled }) => !disabled)) {
    try {
      compiled.push(compileRule(rule, capabilities, context));
      serverRuleIds.push(rule.id);
    } catch (error) {
      if (!(error instanceof Unsupported)) throw error;
      localRules.push({ id: rule.id, reason: error.message });
    }
  }
  const script = canMoveTwice(compiled, capabilities)
    ? scriptOf(compiled.map(movingOnce), MOVING_ONCE)
    : scriptOf(compiled);
  return { script, serverRuleIds, localRules };
}

function compileRule(
  rule: MailRule,
  capabilities: ReadonlySet<string>,
  context: CompileContext,
): CompiledRule {
  const requires = new Set<string>();
  const tests = (rule.conditions ?? []).map(each => compileCondition(each, requires, capabilities));
  const commands = inSieveOrder(rule.actions ?? []).map(each =>
    compileAction(each, requires, capabilities, context),
  );
  if (tests.length === 0 || commands.length === 0) {
    throw new Unsupported('rule has no conditions or no actions');
  }
  const mode = rule.conditionMode === 'any' ? 'anyof' : 'allof';
  const test = tests.length === 1 ? tests[0]! : `${mode} (${tests.join(`,\n${' '.repeat(9)}`)})`;
  const name = (rule.name || 'Untitled Rule').replace(/[\r\n\]]/g, ' ');
  return { name, test, commands, requires };
}

/**
 * The copy that goes into a folder has the flags that were set before, and nothing happens after
 * "stop". People may have put these actions anywhere.
 */
function inSieveOrder(actions: readonly RuleAction[]): readonly RuleAction[] {
  const rank = ({ templateKey }: RuleAction) =>
    ['markAsRead', 'star'].includes(templateKey) ? 0 : templateKey === 'stopProcessing' ? 2 : 1;
  return actions.toSorted((a, b) => rank(a) - rank(b));
}

function scriptOf(rules: readonly CompiledRule[], frame = PLAIN): string {
  const requires = new Set([...frame.requires, ...rules.flatMap(rule => [...rule.requires])]);
  const names = [...requires].sort().map(name => `"${name}"`);
  const blocks = rules.map(({ name, test, commands }) =>
    [`# rule:[${name}]`, `if ${test} {`, ...commands.map(each => `    ${each}`), '}'].join('\n'),
  );
  const lines = [
    '# Managed by Quenby. Edit these rules in the Quenby app, not here —',
    '# this script is regenerated from the app on every change.',
    '',
    ...(names.length > 0 ? [`require [${names.join(', ')}];`, ''] : []),
    ...frame.start,
    ...(blocks.length > 0 ? [blocks.join('\n\n')] : []),
    ...frame.end,
  ];
  return lines.map(line => `${line}\n`).join('');
}

/** What remains of us on a server where no rule is to run any more. */
export const SCRIPT_WITHOUT_RULES = scriptOf([]);
