/**
 * A script puts a copy of a message into each folder that it names. People expect what happens when rules
 * run here: the last folder has it, and no other. So the script only notes where a message is to go, and
 * puts it there when no further rule can say otherwise.
 */
import type { CompiledRule } from './compiled-rule';

/** What a script needs around its rules. */
interface Frame {
  readonly requires: readonly string[];
  readonly start: readonly string[];
  readonly end: readonly string[];
}

const FILE_INTO = 'fileinto ';
const NOTE = 'set "folder" ';
const FILE_AS_NOTED = 'if not string :is "${folder}" "" { fileinto "${folder}"; }';
/** With variables, the server would take this in a person's text for the name of one. */
const LOOKS_LIKE_VARIABLE = /\$(?=\{[\w.]+\})/g;

export const PLAIN: Frame = { requires: [], start: [], end: [] };

export const MOVING_ONCE: Frame = {
  requires: ['variables'],
  start: ['set "dollar" "$";', ''],
  end: ['', FILE_AS_NOTED],
};

/** Whether a message could end in more than one folder, and the server can do something about it. */
export function canMoveTwice(
  rules: readonly CompiledRule[],
  capabilities: ReadonlySet<string>,
): boolean {
  const moves = rules
    .flatMap(({ commands }) => commands)
    .filter(each => each.startsWith(FILE_INTO));
  return moves.length > 1 && capabilities.has('variables');
}

export function movingOnce(rule: CompiledRule): CompiledRule {
  const commands = rule.commands.flatMap(command => {
    if (command.startsWith(FILE_INTO)) return NOTE + literal(command.slice(FILE_INTO.length));
    return command === 'stop;' ? [FILE_AS_NOTED, command] : literal(command);
  });
  return { ...rule, test: literal(rule.test), commands };
}

function literal(text: string): string {
  return text.replace(LOOKS_LIKE_VARIABLE, '$${dollar}');
}
