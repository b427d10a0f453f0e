/**
 * A script puts a copy of a message into each folder that it names, with the marks that it has by then. People
 * expect what happens when rules run here: the last folder has it, and no other, marked by all rules. So the
 * script only notes where a message is to go, and puts it there when no further rule can say otherwise.
 */
import { isMove, type CompiledRule, type Move } from './compiled-rule';
import { sieveString } from './sieve-string';

/** What a script needs around its rules, and how it writes them. */
interface Frame {
  readonly requires: readonly string[];
  readonly start: readonly string[];
  readonly end: readonly string[];
  readonly write: (rule: CompiledRule) => WrittenRule;
}

interface WrittenRule {
  readonly test: string;
  readonly commands: readonly string[];
}

const FILE_AS_NOTED = 'if not string :is "${folder}" "" { fileinto "${folder}"; }';
/** With variables, the server would take this in a person's text for the name of one. */
const LOOKS_LIKE_VARIABLE = /\$(?=\{[\w.]+\})/g;

const PLAIN: Frame = {
  requires: [],
  start: [],
  end: [],
  write: ({ test, commands }) => ({
    test,
    commands: commands.map(each =>
      isMove(each) ? written(each, folder => `fileinto ${folder};`) : each,
    ),
  }),
};

const MOVING_ONCE: Frame = {
  requires: ['variables'],
  start: ['set "dollar" "$";', ''],
  end: ['', FILE_AS_NOTED],
  write: ({ test, commands }) => ({
    test: literal(test),
    commands: commands.flatMap(each => {
      if (isMove(each)) return literal(written(each, folder => `set "folder" ${folder};`));
      return each === 'stop;' ? [FILE_AS_NOTED, each] : literal(each);
    }),
  }),
};

/** The one that is right for these rules, as far as the server can do it. */
export function frameFor(rules: readonly CompiledRule[], capabilities: ReadonlySet<string>): Frame {
  const firstMoving = rules.findIndex(moves);
  const isLast =
    firstMoving === rules.length - 1 && rules[firstMoving]?.commands.filter(isMove).length === 1;
  const isOnceAnyway = firstMoving === -1 || isLast;
  return isOnceAnyway || !capabilities.has('variables') ? PLAIN : MOVING_ONCE;
}

export function moves({ commands }: CompiledRule): boolean {
  return commands.some(isMove);
}

function written({ folder, imapName }: Move, commandFor: (folder: string) => string): string {
  const usual = commandFor(sieveString(folder));
  if (imapName === undefined) return usual;
  const other = sieveString(imapName);
  return `if not mailboxexists ${other} { ${usual} } else { ${commandFor(other)} }`;
}

function literal(text: string): string {
  return text.replace(LOOKS_LIKE_VARIABLE, '$${dollar}');
}
