import type { MailRule, RuleAction, RuleCondition } from '../mail-rules/mail-rule';
import { asksForHeaders } from '../mail-rules/rule-headers';
import { meetsRuleKeyword, serverForwardKeyword } from '../utils/rule-keywords';
import { compileAction, type CompileContext } from './compile-action';
import { compileCondition } from './compile-condition';
import type { CompiledRule } from './compiled-rule';
import { frameFor, moves } from './moving-once';
import { sieveString } from './sieve-string';
import { Unsupported } from './unsupported';

export { FOLDER_UNKNOWN, type CompileContext } from './compile-action';

export interface CompiledRules {
  /** All that the server can do, in one script. */
  readonly script: string;
  readonly serverRuleIds: readonly string[];
  /** The enabled rules that are left to this computer. */
  readonly localRules: readonly { readonly id: string; readonly reason: string }[];
}

interface PlacedRule {
  readonly rule: MailRule;
  /** Missing when the server has no words for it. */
  readonly compiled?: CompiledRule;
  /** Why it runs on this computer; missing when the server carries it out. */
  readonly reason?: string;
}

/** Begins the line above each rule. */
const RULE_MARK = '# rule:[';

/** The server would be at the mail before the rule that has to come first. */
const AFTER_LOCAL_RULE = 'a rule before it runs on this computer only';

/** Writes the rules of one account for its mail server (RFC 5228). */
export function compileRulesToSieve(
  rules: readonly MailRule[],
  context: CompileContext,
): CompiledRules {
  const capabilities = new Set(context.capabilities.split(/\s+/));
  const placed: PlacedRule[] = [];
  for (const rule of rules.filter(({ disabled }) => !disabled)) {
    placed.push(place(rule, placed, capabilities, context));
  }
  const onServer = placed.filter(({ reason }) => reason === undefined);
  return {
    script: scriptOf(
      onServer.map(({ compiled }) => compiled!),
      capabilities.has('imap4flags') ? marksFor(placed) : [],
      capabilities,
    ),
    serverRuleIds: onServer.map(({ rule }) => rule.id),
    localRules: placed.flatMap(({ rule: { id }, reason }) =>
      reason === undefined ? [] : [{ id, reason }],
    ),
  };
}

/** The rule that a server means when it finds fault with a line of the script. */
export function ruleAtLine({ script, serverRuleIds }: CompiledRules, line: number) {
  const lines = script.split('\n').slice(0, line);
  return serverRuleIds[lines.filter(each => each.startsWith(RULE_MARK)).length - 1];
}

function place(
  rule: MailRule,
  earlier: readonly PlacedRule[],
  capabilities: ReadonlySet<string>,
  context: CompileContext,
): PlacedRule {
  try {
    if (context.refused?.has(rule.id)) throw new Unsupported('the mail server refuses it');
    const hasMoved = earlier.some(({ compiled, reason }) => !reason && compiled && moves(compiled));
    // Before anything is filed, or the copy in the folder would lack the mark.
    const canMark = capabilities.has('imap4flags') && (!hasMoved || capabilities.has('variables'));
    const compiled = compileRule(rule, capabilities, context, { marksForwards: canMark });
    const isLate = earlier.some(other => other.reason && decides(other.rule, context));
    return { rule, compiled, ...(isLate && { reason: AFTER_LOCAL_RULE }) };
  } catch (error) {
    if (!(error instanceof Unsupported)) throw error;
    return { rule, reason: error.message };
  }
}

/** Whether mail for which the rule holds here must not have been sorted by later ones. */
function decides(rule: MailRule, { resolveFolderPath }: CompileContext): boolean {
  const isDecision = ({ templateKey, value }: RuleAction) =>
    isStop({ templateKey }) ||
    templateKey === 'moveToTrash' ||
    (templateKey === 'changeFolder' && resolveFolderPath(value ?? '') !== null);
  return mayHold(rule) && (rule.actions ?? []).some(isDecision);
}

/** Whether the rule can hold for anything: unfinished ones don't. */
function mayHold({ conditionMode, conditions }: MailRule): boolean {
  const may = ({ comparatorKey, value }: RuleCondition) =>
    Boolean(value) || comparatorKey === 'exists' || comparatorKey === 'equals';
  return conditionMode === 'all' ? (conditions ?? []).every(may) : (conditions ?? []).some(may);
}

/** Tells the rules here for which mail others hold that they follow, as long as that lies in the inbox. */
function marksFor(placed: readonly PlacedRule[]): readonly CompiledRule[] {
  const lastHere = placed.findLastIndex(({ reason }) => reason !== undefined);
  return placed.flatMap(({ rule, compiled, reason }, index) => {
    const isAwaited = reason !== undefined || (index < lastHere && rule.actions.some(isStop));
    if (!compiled || !isAwaited || !asksForHeaders(rule)) return [];
    const commands = [`addflag ${sieveString(meetsRuleKeyword(rule))};`];
    return [{ ...compiled, commands, requires: new Set([...compiled.requires, 'imap4flags']) }];
  });
}

const isStop = ({ templateKey }: RuleAction) => templateKey === 'stopProcessing';

function compileRule(
  rule: MailRule,
  capabilities: ReadonlySet<string>,
  context: CompileContext,
  { marksForwards }: { readonly marksForwards: boolean },
): CompiledRule {
  const requires = new Set<string>();
  const tests = (rule.conditions ?? []).map(each => compileCondition(each, requires, capabilities));
  const actions = inSieveOrder(rule.actions ?? []);
  const commands = actions.map(each => compileAction(each, requires, capabilities, context));
  if (tests.length === 0 || commands.length === 0) {
    throw new Unsupported('rule has no conditions or no actions');
  }
  const forwards = marksForwards
    ? actions.filter(({ templateKey }) => templateKey === 'forward')
    : [];
  // By this the same rule on a computer knows that the message has been forwarded.
  const marks = forwards.map(
    ({ value }) => `addflag ${sieveString(serverForwardKeyword(value!))};`,
  );
  if (marks.length > 0) requires.add('imap4flags');
  const mode = rule.conditionMode === 'any' ? 'anyof' : 'allof';
  const test = tests.length === 1 ? tests[0]! : `${mode} (${tests.join(`,\n${' '.repeat(9)}`)})`;
  const name = (rule.name || 'Untitled Rule').replace(/[\r\n\]]/g, ' ');
  return { name, test, commands: [...marks, ...commands], requires };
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

function scriptOf(
  rules: readonly CompiledRule[],
  marks: readonly CompiledRule[] = [],
  capabilities: ReadonlySet<string> = new Set(),
): string {
  const frame = frameFor(rules, capabilities);
  const requires = new Set([
    ...frame.requires,
    ...[...marks, ...rules].flatMap(rule => [...rule.requires]),
  ]);
  const names = [...requires].sort().map(name => `"${name}"`);
  const block = (rule: CompiledRule) => {
    const { test, commands } = frame.write(rule);
    return [`if ${test} {`, ...commands.map(each => `    ${each}`), '}'].join('\n');
  };
  const lines = [
    '# Managed by Quenby. Edit these rules in the Quenby app, not here —',
    '# this script is regenerated from the app on every change.',
    '',
    ...(names.length > 0 ? [`require [${names.join(', ')}];`, ''] : []),
    ...frame.start,
    ...marks.flatMap(mark => [block(mark), '']),
    ...(rules.length > 0
      ? [rules.map(rule => `${RULE_MARK}${rule.name}]\n${block(rule)}`).join('\n\n')]
      : []),
    ...frame.end,
  ];
  return lines.map(line => `${line}\n`).join('');
}

/** What remains of us on a server where no rule is to run any more. */
export const SCRIPT_WITHOUT_RULES = scriptOf([]);
