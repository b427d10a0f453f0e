import { jsonOfBase64 } from './json-of-base64';
import { QUOTED_STRING, withoutEscapes } from './quoted-string';

/** One rule of a script, for people to look at. */
export interface SieveRuleSummary {
  readonly name: string;
  /** Where the rule puts mail. */
  readonly folder?: string;
  readonly disabled?: true;
  /** Its part of the script as it stands there. */
  readonly raw: string;
}

/** Our own script may note the folder first. */
const FILE_INTO = new RegExp(
  String.raw`(?:\bfileinto\s+(?::\w+\s+)*|\bset "folder" )(?!"\$\{folder\}")${QUOTED_STRING.source}`,
);

/** The rules of any script, as far as they can be told apart; otherwise the whole as one. */
export function summarizeSieveScript(script: string): readonly SieveRuleSummary[] {
  try {
    for (const layout of [rainloopRules, roundcubeRules, plainBlocks]) {
      const rules = layout(script);
      if (rules.length > 0) return rules;
    }
  } catch {
    // Shown as a whole it is still right.
  }
  return [{ name: 'Sieve script', raw: script }];
}

function rainloopRules(script: string): SieveRuleSummary[] {
  const pieces = script.split(/\/\*\s*BEGIN:FILTER/).slice(1);
  return pieces.map((piece, index) => {
    const { Name, Enabled } = definitionIn(piece);
    const name = typeof Name === 'string' && Name ? Name : numbered(index);
    return summary(name, `BEGIN:FILTER${piece}`, Enabled === false);
  });
}

function definitionIn(piece: string): { Name?: unknown; Enabled?: unknown } {
  const header = /BEGIN:HEADER\s+([A-Za-z0-9+/=\s]*)END:HEADER/.exec(piece);
  try {
    return header ? jsonOfBase64(header[1]!) : {};
  } catch {
    return {};
  }
}

/** Also the layout of our own script. */
function roundcubeRules(script: string): SieveRuleSummary[] {
  const [, ...pieces] = script.split(/^# rule:\[(.*?)\][^\S\r\n]*$/m);
  const rules: SieveRuleSummary[] = [];
  for (let i = 0; i < pieces.length; i += 2) {
    const [name, text] = [pieces[i]!, pieces[i + 1]!];
    const isCommentedOut = /^\s*#\s*if\b/m.test(text);
    rules.push(summary(name || numbered(i / 2), `# rule:[${name}]${text}`, isCommentedOut));
  }
  return rules;
}

function plainBlocks(script: string): SieveRuleSummary[] {
  const rules: SieveRuleSummary[] = [];
  const start = /^(?:if|elsif)\b/gm;
  for (let found = start.exec(script); found; found = start.exec(script)) {
    const end = endOfBlock(script, found.index);
    if (end === null) break;
    const raw = script.slice(found.index, end);
    rules.push(summary(folderOf(raw) ?? numbered(rules.length), raw));
    start.lastIndex = end;
  }
  return rules;
}

/** Behind the brace that closes the first one; null when none does. */
function endOfBlock(script: string, start: number): number | null {
  let depth = 0;
  for (let i = script.indexOf('{', start); i !== -1 && i < script.length; i++) {
    if (script[i] === '{') depth += 1;
    if (script[i] === '}') depth -= 1;
    if (depth === 0) return i + 1;
  }
  return null;
}

function summary(name: string, raw: string, isDisabled = false): SieveRuleSummary {
  const folder = folderOf(raw);
  return { name, ...(folder && { folder }), ...(isDisabled && { disabled: true }), raw };
}

function folderOf(text: string): string | undefined {
  const found = FILE_INTO.exec(text);
  return found ? withoutEscapes(found[1]!).replace(/^INBOX\./, '') : undefined;
}

const numbered = (index: number) => `Rule ${index + 1}`;
