import type { RuleCondition } from '../mail-rules/mail-rule';
import { isAddressHeader } from '../mail-rules/rule-headers';
import { need } from './extensions';
import { formsOf } from './letter-case';
import { quoted } from './quoted-string';
import { sieveString } from './sieve-string';
import { Unsupported } from './unsupported';

const HEADER_FOR_KEY: Readonly<Record<string, readonly string[]>> = {
  from: ['From'],
  to: ['To'],
  cc: ['Cc'],
  bcc: ['Bcc'],
  replyTo: ['Reply-To'],
  sender: ['Sender'],
  subject: ['Subject'],
  anyRecipient: ['To', 'Cc', 'Bcc'],
};

/** Printable ASCII without the colon (RFC 5322). */
const VALID_HEADER_NAME = /^[\x21-\x39\x3b-\x7e]+$/;

/** How reasons name the comparators that only headers have. */
const HEADERS_ONLY: Readonly<Record<string, string>> = {
  beginsWith: 'begins-with',
  endsWith: 'ends-with',
  equals: 'equals',
  exists: 'is-present',
};

/** The test of a script that says the same as a condition. */
export function compileCondition(
  condition: RuleCondition,
  requires: Set<string>,
  capabilities: ReadonlySet<string>,
): string {
  const { templateKey, comparatorKey, value } = condition;
  if (comparatorKey !== 'exists' && !value) throw new Unsupported('a condition has no value');
  const isAboutBody = templateKey === 'body';
  if (isAboutBody) need('body', requires, capabilities);
  const names = isAboutBody ? [] : headerNames(condition);
  if (comparatorKey === 'matchesExpression') {
    throw new Unsupported('regular-expression rules run on this computer only');
  }
  return isAboutBody
    ? bodyTest(comparatorKey, value ?? '')
    : headerTest(names, comparatorKey, value ?? '');
}

function headerNames({ templateKey, field }: RuleCondition): readonly string[] {
  if (Object.hasOwn(HEADER_FOR_KEY, templateKey)) return HEADER_FOR_KEY[templateKey]!;
  if (templateKey !== 'header') throw new Unsupported(`"${templateKey}" cannot run on the server`);
  const name = field?.trim() ?? '';
  if (!name) throw new Unsupported('a header condition has no header name');
  if (!VALID_HEADER_NAME.test(name)) throw new Unsupported(`invalid header name "${name}"`);
  return [name];
}

function bodyTest(comparatorKey: string | undefined, value: string): string {
  const test = () => `body :text :contains ${stringList(formsOf(value))}`;
  if (comparatorKey === 'contains') return test();
  if (comparatorKey === 'doesNotContain') return `not ${test()}`;
  const name = HEADERS_ONLY[comparatorKey ?? ''];
  throw name ? new Unsupported(`${name} is not supported for body`) : unknown(comparatorKey);
}

function headerTest(
  names: readonly string[],
  comparatorKey: string | undefined,
  value: string,
): string {
  const header = stringList(names);
  switch (comparatorKey) {
    case 'contains':
      return `header :contains ${header} ${stringList(formsOf(value))}`;
    case 'doesNotContain':
      return `not header :contains ${header} ${stringList(formsOf(value))}`;
    case 'exists':
      return `header :matches ${header} "*"`;
    case 'equals':
    case 'beginsWith':
    case 'endsWith': {
      const forms = formsOf(value);
      const test = wholeValueTest(comparatorKey, header, forms);
      const isOfAddresses = names.every(isAddressHeader);
      if (!isOfAddresses) return `header ${test}`;
      // People mean one of the names or addresses in `"Boss" <boss@example.com>, Ann <ann@example.com>`.
      const patterns = stringList(forms.flatMap(NAME_PATTERNS[comparatorKey]));
      return `anyof (header ${test}, address :all ${test}, header :matches ${header} ${patterns})`;
    }
    default:
      throw unknown(comparatorKey);
  }
}

function wholeValueTest(
  comparatorKey: keyof typeof NAME_PATTERNS,
  header: string,
  forms: readonly string[],
) {
  if (comparatorKey === 'equals') return `:is ${header} ${stringList(forms)}`;
  const patterns = forms
    .map(escapeMatch)
    .map(text => (comparatorKey === 'beginsWith' ? `${text}*` : `*${text}`));
  return `:matches ${header} ${stringList(patterns)}`;
}

/** What a header with such a name in it looks like; names stand there with quotes or without. */
const NAME_PATTERNS = {
  equals: (name: string) =>
    [name, quoted(name)].flatMap(form => atAnyPlace(`${escapeMatch(form)} <*`)),
  beginsWith: (start: string) =>
    [start, quoted(start).slice(0, -1)].flatMap(form => atAnyPlace(`${escapeMatch(form)}*`)),
  endsWith: (end: string) => [end, quoted(end).slice(1)].map(form => `*${escapeMatch(form)} <*`),
};

/** First, or after another address and some white space; an address without a name has no brackets. */
const atAnyPlace = (pattern: string) => [pattern, `*@*,?${pattern}`];

/** For a `:matches` pattern, where the value stands for itself. */
function escapeMatch(text: string): string {
  return text.replace(/[\\*?]/g, '\\$&');
}

function stringList(texts: readonly string[]): string {
  const strings = texts.map(sieveString);
  return strings.length === 1 ? strings[0]! : `[${strings.join(', ')}]`;
}

function unknown(comparatorKey: string | undefined): Unsupported {
  return new Unsupported(`comparator "${comparatorKey}" cannot run on the server`);
}
