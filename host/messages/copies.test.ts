/*
 * Sends values through `textOfValue` and back through `valueOfText`, with Node's `Buffer` as the
 * Base64 coder, and compares what arrives with what was sent.
 */
import { describe, expect, it } from 'vitest';
import { textOfValue, valueOfText, type Base64 } from './copies';

const base64: Base64 = {
  encode: bytes => Buffer.from(bytes).toString('base64'),
  decode: text => new Uint8Array(Buffer.from(text, 'base64')),
};
const copyOf = (value: unknown) => valueOfText(textOfValue(value, base64), base64);

describe('copies', () => {
  it.each([
    [[1, undefined, null, 'x']],
    [{ list: [undefined], bytes: new Uint8Array([0, 255, 7]) }],
    [{ $quenby: 'bytes', data: 'not ours' }],
    [[{ $quenby: { $quenby: 'absent' }, inner: undefined }]],
    ['a text that mentions "$quenby"'],
    [undefined],
  ])('%j arrives as it was', value => {
    expect(copyOf(value)).toEqual(value);
  });

  it('takes the JSON form of objects that have one', () => {
    // The result of `toJSON` is searched for marks again, which is how the `Date` inside becomes
    // its ISO text.
    const thread = { id: 't1', toJSON: () => ({ __cls: 'Thread', seen: new Date(0) }) };
    expect(copyOf([thread])).toEqual([{ __cls: 'Thread', seen: '1970-01-01T00:00:00.000Z' }]);
  });

  it('keeps the fields of an error, its cause included', () => {
    const cause = Object.assign(new Error('no such file'), { code: 'ENOENT' });
    const error = Object.assign(new Error('Not saved', { cause }), { statusCode: 507 });
    expect(copyOf([error])[0]).toMatchObject({
      message: 'Not saved',
      stack: expect.stringContaining('copies.test'),
      statusCode: 507,
      cause: { message: 'no such file', code: 'ENOENT' },
    });
  });

  it('leaves the original alone', () => {
    // Both members need marks, so this value makes the encoder copy the object and the list before
    // it replaces anything.
    const original = { bytes: new Uint8Array([1]), list: [undefined] };
    copyOf(original);
    expect(original).toEqual({ bytes: new Uint8Array([1]), list: [undefined] });
  });
});
