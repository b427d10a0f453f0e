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

it('gives the files in it, and not once more the pictures that it shows', async () => {
  const { html, files } = await read(
    ...['Subject: Invoice', 'Content-Type: multipart/mixed; boundary=x', ''],
    ...['--x', 'Content-Type: text/html', '', '<p>Attached.<img src="cid:logo"></p>'],
    ...['--x', 'Content-Type: image/gif', 'Content-ID: <logo>', '', 'GIF'],
    ...['--x', 'Content-Type: application/pdf', 'Content-Transfer-Encoding: base64'],
    ...['Content-Disposition: attachment; filename="../invoice.pdf"', '', btoa('%PDF'), '--x'],
    ...['Content-Type: message/rfc822', 'Content-Disposition: attachment', ''],
    ...['Subject: Order', '', 'Beans', '--x--'],
  );
  expect(html).toContain('<img src="data:image/gif;base64,');
  expect(files.map(({ file }) => [file.safeDisplayName(), file.displayFileSize()])).toEqual([
    ['..-invoice.pdf', '4 B'],
    ['message.eml', '23 B'],
  ]);
  expect(await files[0]!.content().text()).toBe('%PDF');
});

it('shows plain text as it is written', async () => {
  const { html } = await read('Subject: Beans', '', 'a <b>', '  c');
  expect(html).toBe('<div style="white-space: pre-wrap">a &lt;b&gt;\n  c\n</div>');
});
