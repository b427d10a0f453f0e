// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { readAttachedMessage } from './attached-message';

const read = (...lines: string[]) =>
  readAttachedMessage(new TextEncoder().encode(lines.join('\r\n')).buffer);

it('reads a message with its pictures, and without what might run', async () => {
  const { headers, html } = await read(
    ...['From: =?utf-8?Q?J=C3=B6rg?= <j@example.org>', 'To: Team: a@example.org, b@example.org;'],
    ...['Date: some day', 'Subject: Beans', 'Content-Type: multipart/related; boundary=x', ''],
    ...['--x', 'Content-Type: text/html; charset=utf-8', 'Content-Transfer-Encoding: base64', ''],
    btoa('<p onclick="a()">Soon<script>a()</script><img src="cid:bean@x"><img src="cid:b"></p>'),
    ...['--x', 'Content-Type: image/gif', 'Content-ID: <bean@x>', ''],
    ...['GIF', '--x', 'Content-Type: image/x"onerror="a()', 'Content-ID: <b>', '', 'b', '--x--'],
  );
  expect(headers).toEqual([
    ['From', 'Jörg <j@example.org>'],
    ['To', 'Team: a@example.org, b@example.org'],
    ['Date', 'some day'],
    ['Subject', 'Beans'],
  ]);
  expect(html).toBe('<p>Soon<img src="data:image/gif;base64,R0lG"><img src="cid:b"></p>');
});

it('shows plain text as it is written', async () => {
  const { html } = await read('Subject: Beans', '', 'a <b>', '  c');
  expect(html).toBe('<div style="white-space: pre-wrap">a &lt;b&gt;\n  c\n</div>');
});
