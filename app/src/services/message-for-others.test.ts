import { expect, it } from 'vitest';
import { messageForOthers } from './message-for-others';

it.each([
  [
    'in the middle',
    'From: ann\r\nBcc: ben,\r\n cleo\r\nSubject: ü\r\n',
    'From: ann\r\nSubject: ü\r\n',
  ],
  ['at the end', 'From: ann\nbcc: ben\n', 'From: ann\n'],
])('tells nobody whom a message went to in secret: %s', (_, headers, kept) => {
  const text = '\r\nBcc: in the text\r\n';
  const message = messageForOthers(new TextEncoder().encode(headers + text), []);
  expect(new TextDecoder().decode(message)).toBe(kept + text);
});

const received = (end: string) => `Received: from a by b with ESMTPS id 1${end}`;

it.each([
  ['where the alias was written to', 'Delivered-To: ann@home.example\n', ''],
  [
    'on their way from server to server',
    received('\n\tfor <Ann@home.example>; Sun, 3 Jan 2027 11:00:00 +0000\n'),
    received('; Sun, 3 Jan 2027 11:00:00 +0000\n'),
  ],
  ['beside another one', 'X-Forwarded-For: shop@ann.example\n ann@home.example\n', ''],
  ['of anybody else', 'Delivered-To: ben@example.org\n'],
  ['that the message names anyway', 'X-Original-To: shop@ann.example\n'],
  [
    'that a signature holds',
    'Delivered-To: ann@home.example\nDKIM-Signature: b=x; h=from:\n to : delivered-to\nARC-Message-Signature: i=1\n',
  ],
])(
  'keeps addresses of one’s own to itself, and all else as it came: %s',
  (_, fields, kept = fields) => {
    const rest =
      'From: cara@example.org\nTo: Shop <Shop@ann.example>\n\nDelivered-To: ann@home.example\n';
    const source = new TextEncoder().encode(fields + rest);
    const message = messageForOthers(source, ['ann@home.example', 'shop@ann.example']);
    expect(new TextDecoder().decode(message)).toBe(kept + rest);
  },
);

it.each(['a', ' ', '\n ', ':', 'for ', '@', 'h='])(
  'is quick with a header that is full of %j',
  text => {
    const fields = ['Received', 'To', 'Delivered-To', 'DKIM-Signature'].map(
      name => `${name}: ${text.repeat(100_000)}\n`,
    );
    const start = performance.now();
    messageForOthers(new TextEncoder().encode(fields.join('')), ['ann@home.example']);
    expect(performance.now() - start).toBeLessThan(5000);
  },
);
