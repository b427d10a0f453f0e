/** A rule in the words of the server. */
export interface CompiledRule {
  readonly name: string;
  readonly test: string;
  readonly commands: readonly Command[];
  /** The extensions that these words need. */
  readonly requires: ReadonlySet<string>;
}

/** As it stands in the script; moves are written in the end, since they depend on the rules around them. */
export type Command = string | Move;

export interface Move {
  readonly folder: string;
  /** As IMAP writes it, where some servers only know the folder by that. */
  readonly imapName?: string;
}

export function isMove(command: Command): command is Move {
  return typeof command !== 'string';
}
