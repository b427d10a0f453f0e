import { expect, it } from 'vitest';
import { isRiskyAttachmentName } from './risky-attachment';

it.each([
  ['Setup.EXE', true],
  ['report.pdf.exe', true],
  ['script.ps1  ', true],
  ['shortcut.url...', true],
  ['x.library-ms', true],
  ['setup.exe.txt', false],
  ['library-ms', false],
  ['.bash', false],
  ['a.py/notes.txt', false],
  ['photo.JPG', false],
  [undefined, false],
])('looks at the last extension of %j', (name, isRisky) => {
  expect(isRiskyAttachmentName(name)).toBe(isRisky);
});
