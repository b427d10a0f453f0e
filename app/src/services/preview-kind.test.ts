import { expect, it } from 'vitest';
import { browserPreviewKind, imageTypeForPreview } from './preview-kind';

it.each([
  [{ filename: 'Bill.PDF' }, 'pdf'],
  [{ filename: 'bill.pdf', size: 26_214_400 }, 'pdf'],
  [{ filename: 'bill.pdf', size: 26_214_401 }, null],
  [{ filename: 'notes', contentType: 'Text/Plain; charset=utf-8' }, 'text'],
  [{ filename: 'picture.', contentType: 'image/png' }, 'image'],
  // What it calls itself when somebody opens it elsewhere.
  [{ filename: 'picture.zip', contentType: 'image/png' }, null],
  [{ filename: 'Offer.eml' }, 'message'],
  [{ filename: 'Offer for 2.0', contentType: 'message/rfc822' }, 'message'],
  [{ filename: 'a.constructor' }, null],
  [{}, null],
])('shows %o as %s', (file, kind) => {
  expect(browserPreviewKind(file as never)).toBe(kind);
});

it.each([
  [{ filename: 'a.svg', contentType: 'text/html' }, 'image/svg+xml'],
  [{ filename: 'a', contentType: 'image/GIF;x' }, 'image/gif'],
  [{ filename: 'a', contentType: 'text/html' }, 'application/octet-stream'],
])('takes %o for %s', (file, type) => {
  expect(imageTypeForPreview(file as never)).toBe(type);
});
