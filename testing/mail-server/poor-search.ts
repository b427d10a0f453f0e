import { Transform, type TransformCallback } from 'node:stream';

const SEARCH = /^(\S+ (?:UID )?SEARCH )(.*)/gim;
const WITHOUT_BRACKETS = /(HEADER MESSAGE-ID "?)(?!<)[^\s"]+/i;

/** Has a good IMAP server search for Message-IDs as poorly as some do. */
export class PoorSearch extends Transform {
  constructor(private readonly finds: 'in brackets' | 'never') {
    super();
  }

  override _transform(chunk: Buffer, _encoding: BufferEncoding, done: TransformCallback): void {
    const text = chunk
      .toString('latin1')
      .replace(SEARCH, (_, command: string, query: string) => command + this.poorForm(query));
    done(null, Buffer.from(text, 'latin1'));
  }

  private poorForm(query: string): string {
    if (this.finds === 'in brackets') return query.replace(WITHOUT_BRACKETS, '$1nothing');
    // No server knows that charset, and so it refuses the search.
    return /HEADER/i.test(query) ? 'CHARSET UNKNOWN ALL' : query;
  }
}
