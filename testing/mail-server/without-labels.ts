import { Transform, type TransformCallback } from 'node:stream';

/** Lets clients ask for the labels of messages where the server behind it knows none. */
export class WithoutLabels extends Transform {
  override _transform(chunk: Buffer, _encoding: BufferEncoding, done: TransformCallback): void {
    const text = chunk
      .toString('latin1')
      .replace(/ X-GM-(MSGID|THRID|LABELS)|(?<=\()X-GM-(MSGID|THRID|LABELS) /g, '');
    done(null, Buffer.from(text, 'latin1'));
  }
}
