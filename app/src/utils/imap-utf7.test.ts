import { describe, expect, it } from 'vitest';
import { imapUtf7 } from './imap-utf7';

describe('imapUtf7', () => {
  it.each([
    ['Entwürfe', 'Entw&APw-rfe'],
    ['台北', '&U,BTFw-'],
    ['A&B', 'A&-B'],
    ['a\tb', 'a&AAk-b'],
    ['Fun 🎉', 'Fun &2DzfiQ-'], // outside the basic plane: two UTF-16 units
  ])('%j is %j on the server, and reads back', (name, path) => {
    expect(imapUtf7.encode(name)).toBe(path);
    expect(imapUtf7.decode(path)).toBe(name);
  });

  it.each([
    ['Tom & Jerry', 'Tom & Jerry'], // no closing "-"
    ['&APwA-', 'ü'], // a byte too many
    ['&A-', ''],
  ])('decodes malformed %j to %j instead of failing', (path, name) => {
    expect(imapUtf7.decode(path)).toBe(name);
  });
});
