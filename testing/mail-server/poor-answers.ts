import { Transform, type TransformCallback } from 'node:stream';

/** What a server says in lower case as well as in upper case. */
const WORDS =
  /\\[a-z]+|\b(ok|no|bad|bye|capability|list|lsub|status|search|flags|exists|recent|expunge|fetch|uid|uidvalidity|uidnext|messages|internaldate|rfc822|size|body|bodystructure|header|fields|text|mime|nil)\b/gi;
/** Codes that tell more than the answer itself; only these two have to be there. */
const EXTRA_CODE = /^(\S+ (?:OK|NO|BAD)) \[(?!UIDVALIDITY|READ-ONLY)[^\]]*\]/;
const LISTED = /^(\* (?:LIST|LSUB) \([^)]*\)) \S+/;
const NAMED = /^(\* (?:LIST|LSUB) \([^)]*\) NIL |\* STATUS )("(?:\\.|[^"\\])*"|[^\s"{]+)(.*)$/;
const ATOM = /^[^\s"\\(){}%*\]]+$/;

/**
 * Makes of a good IMAP server's answers those of the poorest that the protocol allows: all that may be left out
 * is, no folder lies in another, their names come as literals and atoms in turn, and the rest in lower case.
 */
export class PoorAnswers extends Transform {
  private rest = Buffer.alloc(0);
  private literalLeft = 0;
  private isStart = true;
  private names = 0;

  override _transform(chunk: Buffer, _encoding: BufferEncoding, done: TransformCallback): void {
    this.rest = Buffer.concat([this.rest, chunk]);
    while (this.passLiteral() && this.passLine());
    done();
  }

  /** False while more of it is to come. */
  private passLiteral(): boolean {
    const part = this.rest.subarray(0, this.literalLeft);
    if (part.length > 0) this.push(part);
    this.rest = this.rest.subarray(part.length);
    this.literalLeft -= part.length;
    return this.literalLeft === 0;
  }

  private passLine(): boolean {
    const end = this.rest.indexOf('\r\n');
    if (end === -1) return false;
    const line = this.rest.subarray(0, end).toString('latin1');
    this.rest = this.rest.subarray(end + 2);
    const [, length] = /\{(\d+)\}$/.exec(line) ?? [];
    this.push(`${this.isStart ? this.poorForm(line) : lowerCase(line)}\r\n`, 'latin1');
    this.literalLeft = Number(length ?? 0);
    this.isStart = length === undefined;
    return true;
  }

  private poorForm(line: string): string {
    // Folders lie beside each other, whatever their names look like.
    const answer = line.replace(EXTRA_CODE, '$1').replace(LISTED, '$1 NIL');
    const [, before, name, after] = NAMED.exec(answer) ?? [];
    if (before !== undefined) return lowerCase(before) + this.otherForm(name!) + lowerCase(after!);
    // The client has to find its own tag.
    const tag = /^\S+/.exec(answer)?.[0] ?? '';
    return tag + lowerCase(answer.slice(tag.length));
  }

  private otherForm(name: string): string {
    const plain = name.startsWith('"') ? name.slice(1, -1).replace(/\\(.)/g, '$1') : name;
    this.names += 1;
    if (this.names % 2 === 0) return `{${plain.length}}\r\n${plain}`;
    return ATOM.test(plain) ? plain : name;
  }
}

function lowerCase(text: string): string {
  return text
    .split(/("(?:\\.|[^"\\])*")/)
    .map(part => (part.startsWith('"') ? part : part.replace(WORDS, word => word.toLowerCase())))
    .join('');
}
