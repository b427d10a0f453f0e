/** A word, a string or a list of a command. */
export type Argument = string | readonly Argument[];

export interface Command {
  readonly tag: string;
  /** In upper case; with "UID " before those that go by UIDs. */
  readonly name: string;
  readonly args: readonly Argument[];
}

/** Puts the commands of a client together from what comes in. */
export class CommandReader {
  private waiting = '';
  private done = '';
  private literalLeft = 0;

  /** `goOn` lets the client send the text that it has announced. */
  constructor(private readonly goOn: () => void) {}

  /** Bytes are characters here. Returns the commands that are complete now, or "DONE". */
  take(chunk: string): (Command | 'DONE')[] {
    this.waiting += chunk;
    const commands: (Command | 'DONE')[] = [];
    for (;;) {
      if (this.waiting.length < this.literalLeft) return commands;
      const end = this.waiting.indexOf('\r\n', this.literalLeft);
      if (end === -1) return commands;
      this.done += this.waiting.slice(0, end + 2);
      const isAfterLiteral = this.waiting.slice(this.literalLeft, end);
      this.waiting = this.waiting.slice(end + 2);
      this.literalLeft = 0;
      const literal = /\{(\d+)(\+?)\}$/.exec(isAfterLiteral);
      if (literal) {
        this.literalLeft = Number(literal[1]);
        if (!literal[2]) this.goOn();
        continue;
      }
      commands.push(/^done\r\n$/i.test(this.done) ? 'DONE' : commandOf(this.done));
      this.done = '';
    }
  }
}

function commandOf(text: string): Command {
  const [tag, name, ...args] = new Tokens(text).list() as [string, string, ...Argument[]];
  const word = name.toUpperCase();
  if (word !== 'UID') return { tag, name: word, args };
  return { tag, name: `UID ${String(args[0]).toUpperCase()}`, args: args.slice(1) };
}

class Tokens {
  private at = 0;

  constructor(private readonly text: string) {}

  list(): Argument[] {
    const found: Argument[] = [];
    for (;;) {
      while (this.text[this.at] === ' ') this.at += 1;
      const next = this.text[this.at];
      if (next === undefined || next === '\r') return found;
      if (next === ')') {
        this.at += 1;
        return found;
      }
      if (next === '(') {
        this.at += 1;
        found.push(this.list());
      } else found.push(this.string());
    }
  }

  private string(): string {
    const rest = this.text.slice(this.at);
    const literal = /^\{(\d+)\+?\}\r\n/.exec(rest);
    if (literal) {
      const start = literal[0].length;
      const end = start + Number(literal[1]);
      this.at += end;
      return rest.slice(start, end);
    }
    // What stands in brackets belongs to the word before.
    const [word] = /^"(?:\\.|[^"\\])*"|^(?:\[[^\]]*\]|[^ ()\r])+/.exec(rest)!;
    this.at += word.length;
    return word.startsWith('"') ? word.slice(1, -1).replace(/\\(.)/g, '$1') : word;
  }
}
