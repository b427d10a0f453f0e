/*
 * Pins down how an attachment is shown and saved: its name on screen, its name on disk, its
 * extension and its size.
 */
import { describe, expect, it } from 'vitest';
import { File } from './file';

describe('File', () => {
  // The type matters only when the name is empty or null, and its case counts: "Image/PNG" gets
  // the general name.
  it.each([
    ['report.pdf', 'text/calendar', 'report.pdf'],
    ['', 'text/calendar', 'Event.ics'],
    ['inv\u202efdp.exe', 'text/plain', 'invfdp.exe'], // would be read "invexe.pdf"
    [null, 'image/jpeg', 'Unnamed Image.jpg'],
    ['', 'Image/PNG', 'Unnamed Attachment'],
  ])('is shown, named %j with the type %s, as %s', (filename, contentType, name) => {
    expect(new File({ filename, contentType }).displayName()).toBe(name);
  });

  // Trailing dots go after the slashes are replaced: "a/.." becomes "a-.." and then "a-", while
  // ".." ends up empty and becomes "-".
  it.each([
    ['Grüße 2024.pdf', 'Grüße 2024.pdf'],
    ['../../etc/passwd', '..-..-etc-passwd'],
    ['C:\\temp\\a?.txt', 'C--temp-a-.txt'],
    ['..', '-'],
    ['a/..', 'a-'],
    ['report.pdf. . ', 'report.pdf'],
    ['a\u0000b\nc\u0085.txt', 'abc.txt'],
    ['invoice\u202Efdp.exe', 'invoicefdp.exe'], // reads "invoiceexe.pdf" with its mark
    ['con.txt', '_con.txt'],
    ['NUL .txt', '_NUL .txt'],
    ['lpt¹', '_lpt¹'],
    ['CONOUT$', '_CONOUT$'],
    ['aux\u200e', '_aux'], // a device only once the mark has gone
    ['nul...', '_nul'],
    ['console.txt', 'console.txt'],
    ['com10', 'com10'],
  ])('is saved, named %j, as %j', (filename, name) => {
    expect(new File({ filename }).safeDisplayName()).toBe(name);
  });

  it.each([
    ['report.PDF', 'pdf'],
    ['archive.tar.gz', 'gz'],
    ['.bashrc', ''],
    ['v1.2/notes', ''],
  ])('%s has the extension %j', (filename, extension) => {
    expect(new File({ filename }).displayExtension()).toBe(extension);
  });

  // The unit is chosen before rounding, so 999,999 bytes stay in KB and round up to 1000.
  it.each([
    [0, 'Empty'],
    [999, '999 B'],
    [1500, '2 KB'],
    [999_999, '1000 KB'],
    [1_250_000, '1.3 MB'],
    [999_999_999, '1000 MB'],
    [5_000_000_000_000, '5000 GB'],
  ])('%i bytes show as %s', (size, text) => {
    expect(new File({ size }).displayFileSize()).toBe(text);
  });
});
