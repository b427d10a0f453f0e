/*
 * Reads card and calendar texts into components and writes them back, so that both directions
 * check each other.
 */
import { expect, it } from 'vitest';
import { parametersOf, readComponents, withParameter, writeComponent } from './content-lines';

/**
 * NOTE is longer than 75 octets and mixes characters of one, two and four bytes, so it is folded
 * by counting octets, not by the ASCII shortcut.
 */
const card = [
  'BEGIN:VCARD',
  'VERSION:3.0',
  'item1.TEL;TYPE="home,voice";X-Note="a:b;c":+49 30 1234',
  'item1.X-ABLabel:_$!<HomePage>!$_',
  'X-UNKNOWN;A=1;B=2:one\\, two;three',
  `NOTE:${'Grüße aus Köln 🚲 '.repeat(12)}`,
  'END:VCARD',
  '',
].join('\r\n');

it('writes what it has read, whoever wrote it', () => {
  const [read] = readComponents(card);
  const written = writeComponent(read!);
  expect(readComponents(written)).toEqual([read]);
  expect(written.replaceAll('\r\n ', '')).toBe(card);
  const longest = Math.max(...written.split('\r\n').map(line => Buffer.byteLength(line)));
  expect(longest).toBeLessThanOrEqual(75);
});

it('reads and changes parameters, also quoted ones', () => {
  const phone = readComponents(card)[0]!.lines[1]!;
  expect(parametersOf(phone)).toEqual([
    { name: 'TYPE', values: ['home,voice'] },
    { name: 'X-NOTE', values: ['a:b;c'] },
  ]);
  // The old TYPE is dropped and the new one goes to the end, with quotes only for a comma, colon
  // or semicolon.
  expect(withParameter(phone, 'TYPE', 'work').parameters).toBe(';X-Note="a:b;c";TYPE=work');
  expect(withParameter(phone, 'X-NOTE', null).parameters).toBe(';TYPE="home,voice"');
});

it('knows where a value begins also after a zone whose colon was left without quotes', () => {
  const text = 'BEGIN:VEVENT\r\nDTSTART;TZID=tzone://Microsoft/Utc:20270105T090000\r\nEND:VEVENT';
  const [event] = readComponents(text);
  expect(event!.lines[0]!.value).toBe('20270105T090000');
  expect(writeComponent(event!)).toContain('TZID="tzone://Microsoft/Utc":2027');
});

// The first text leaves VCARD open at its end; the second closes VCALENDAR while VEVENT is still
// the innermost.
it.each(['BEGIN:VCARD\r\nFN:Ann', 'BEGIN:VCALENDAR\r\nBEGIN:VEVENT\r\nEND:VCALENDAR'])(
  'refuses a text that is cut off: %j',
  text => {
    expect(() => readComponents(text)).toThrow();
  },
);
