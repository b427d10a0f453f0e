import { escapeRegExp } from '../flux/models/utils/text-patterns';
import type { RuleAction, RuleCondition } from '../mail-rules/mail-rule';
import { jsonOfBase64 } from './json-of-base64';

/** A filter that the RainLoop webmail keeps on the server, in the terms of our own rules. */
export interface ParsedServerRule {
  readonly sourceId: string;
  readonly name: string;
  readonly disabled: boolean;
  readonly conditionMode: 'any' | 'all';
  readonly conditions: readonly RuleCondition[];
  /** A "changeFolder" among them still lacks the id of the folder. */
  readonly actions: readonly RuleAction[];
  readonly folderPath: string | null;
  /** Whether it can become a rule of ours. */
  readonly supported: boolean;
  /** Why it can't, for the person. */
  readonly reason?: string;
}

/** What the webmail writes into the script, beside the commands that it means. Nobody has checked it. */
interface Definition {
  readonly Name?: unknown;
  readonly Enabled?: unknown;
  readonly ConditionsType?: unknown;
  readonly Conditions?: unknown;
  readonly ActionType?: unknown;
  readonly ActionValue?: unknown;
  readonly MarkAsRead?: unknown;
  readonly Stop?: unknown;
}

interface DefinedCondition {
  readonly Field?: unknown;
  readonly Type?: unknown;
  readonly Value?: unknown;
  readonly ValueSecond?: unknown;
}

const TEMPLATES: ReadonlyMap<string, string> = new Map([
  ['from', 'from'],
  ['to', 'to'],
  ['cc', 'cc'],
  ['bcc', 'bcc'],
  ['sender', 'sender'],
  ['reply-to', 'replyTo'],
  ['subject', 'subject'],
]);

const COMPARATORS: ReadonlyMap<unknown, string> = new Map([
  ['Contains', 'contains'],
  ['NotContains', 'doesNotContain'],
  ['EqualTo', 'equals'],
  ['Is', 'equals'],
  ['Regex', 'matchesExpression'],
]);

/** Expressions by which the webmail means that the header is there. */
const ANY_TEXT: readonly string[] = ['[^"\\r\\n]*', '[^"\r\n]*', '.*', '.+', ''];

/** All filters of the script, in their order. */
export function parseServerSieve(script: string | null | undefined): ParsedServerRule[] {
  // One piece for each, so that a damaged filter cannot take the definition of the next.
  const pieces = (script ?? '').split('BEGIN:FILTER:').slice(1);
  return pieces.flatMap(piece => {
    const found = /^([^\s*]+)[^]*?BEGIN:HEADER([^]*?)END:HEADER/.exec(piece);
    return found ? [parseFilter(found[1]!, found[2]!)] : [];
  });
}

/** Takes the filters with these ids out of the script; `removed` counts the ids that were there. */
export function stripRainloopFilters(
  script: string,
  ids: readonly string[],
): { script: string; removed: number } {
  let rest = script;
  let removed = 0;
  for (const id of ids.filter(each => each.trim() !== '')) {
    const start = `/\\*\\s*\\nBEGIN:FILTER:${escapeRegExp(id)}(?=[\\s*])`;
    const shorter = rest.replace(new RegExp(`${start}[^]*?/\\* END:FILTER \\*/\\s*`, 'g'), '');
    if (shorter !== rest) removed += 1;
    rest = shorter;
  }
  return { script: rest, removed };
}

function parseFilter(sourceId: string, header: string): ParsedServerRule {
  let definition: Definition;
  try {
    definition = jsonOfBase64(header) as Definition;
  } catch {
    return {
      sourceId,
      name: 'Unrecognized rule',
      disabled: false,
      conditionMode: 'all',
      conditions: [],
      actions: [],
      folderPath: null,
      supported: false,
      reason: 'its stored definition could not be decoded',
    };
  }
  const defined = Array.isArray(definition.Conditions) ? definition.Conditions : [];
  const parsed = defined.map(parseCondition);
  const firstUnknown = parsed.indexOf(null);
  const conditions = parsed.slice(0, firstUnknown === -1 ? undefined : firstUnknown);
  const main = parseMainAction(definition);
  const reason =
    firstUnknown !== -1 || conditions.length === 0
      ? 'it uses a condition Quenby cannot represent yet'
      : main === null
        ? 'it uses an action Quenby cannot represent yet'
        : undefined;
  return {
    sourceId,
    name: textOf(definition.Name) || 'Untitled Rule',
    disabled: definition.Enabled === false,
    conditionMode: textOf(definition.ConditionsType).toLowerCase() === 'any' ? 'any' : 'all',
    conditions: conditions as RuleCondition[],
    actions: [
      ...(main ? [main] : []),
      ...(definition.MarkAsRead === true ? [{ templateKey: 'markAsRead', value: '' }] : []),
      ...(definition.Stop === true ? [{ templateKey: 'stopProcessing', value: '' }] : []),
    ],
    folderPath: main?.templateKey === 'changeFolder' ? textOf(definition.ActionValue).trim() : null,
    supported: reason === undefined,
    reason,
  };
}

function parseCondition(defined: DefinedCondition | null): RuleCondition | null {
  const header = defined && headerOf(defined);
  const comparatorKey = COMPARATORS.get(defined?.Type);
  if (!header || !comparatorKey) return null;
  const value = textOf(defined.Value);
  return comparatorKey === 'matchesExpression' && ANY_TEXT.includes(value)
    ? { ...header, comparatorKey: 'exists', value: '' }
    : { ...header, comparatorKey, value };
}

function headerOf({
  Field,
  ValueSecond,
}: DefinedCondition): Pick<RuleCondition, 'templateKey' | 'field'> | null {
  const isNamed = Field === 'Header';
  const name = isNamed ? textOf(ValueSecond).trim() : textOf(Field);
  const templateKey = TEMPLATES.get(name.toLowerCase());
  if (templateKey) return { templateKey };
  return isNamed && name ? { templateKey: 'header', field: name } : null;
}

function parseMainAction({ ActionType, ActionValue }: Definition): RuleAction | null {
  const value = textOf(ActionValue);
  // The webmail's "Discard" would throw mail away; here it can still be found.
  if (ActionType === 'Discard') return { templateKey: 'moveToTrash', value: '' };
  if (ActionType === 'Forward' && value) return { templateKey: 'forward', value };
  if (ActionType === 'MoveTo' && value.trim()) return { templateKey: 'changeFolder', value: '' };
  return null;
}

const textOf = (value: unknown) => (value === undefined || value === null ? '' : String(value));
