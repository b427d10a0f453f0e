import { describe, expect, it } from 'vitest';
import { messageKey, readHeaders } from './message-headers';

const ARRIVAL = { time: Date.UTC(2024, 4, 6) / 1000, size: 1234 };

/** One character of `header` is one byte. */
function read(header: string) {
  return readHeaders(Buffer.from(`${header}\r\n\r\n`, 'latin1'), ARRIVAL);
}

const utf8 = (text: string) => Buffer.from(text).toString('latin1');

describe('readHeaders', () => {
  it.each([
    ['Gr\xfc\xdfe', 'Grüße'], // Latin-1 without any encoding
    [utf8('Grüße'), 'Grüße'],
    ['\xf0\xd2\xc9\xd7\xc5\xd4', 'Привет'], // KOI8-R, and Windows-1251
    ['\xcf\xf0\xe8\xe2\xe5\xf2 - \xab\xd1\xf7\xb8\xf2\xbb', 'Привет - «Счёт»'],
    ['=?utf-8?Q?Gr=C3=BC=C3=9Fe_an_alle?=', 'Grüße an alle'],
    ['=?UTF-8?B?R3LDvMOfZQ==?= again', 'Grüße again'],
    ['=?utf-8?Q?=E2=82?=\r\n =?utf-8?Q?=AC 5?=', '€ 5'], // cut inside a character
    ['=?utf-8?B?4oKsI?= =?utf-8?B?DU=?=', '€ 5'], // cut inside a group of base64
    ['=?utf-8?Q?Gr=FC=DFe?=', 'Grüße'], // Windows-1252 that claims to be UTF-8
    ['=?iso-8859-1?Q?Gr=C3=BC=C3=9Fe?=', 'Grüße'], // and the other way round
    ['=?iso-8859-1?Q?=93quoted=94_=80?=', '“quoted” €'],
    ['=?gb2312?B?w6nMqA==?=', '茅台'], // also valid UTF-8, by accident
    ['=?iso-2022-jp?B?GyRCRnxLXBsoQg==?=', '日本'],
    // Switched back to ASCII at the end of each word, or cut anywhere.
    ['=?iso-2022-jp?B?GyRCRnwbKEI=?=\r\n =?iso-2022-jp?B?GyRCS1wbKEI=?=', '日本'],
    [
      '=?iso-2022-jp?B?GyRCMnE1RDtxTkEk?= =?iso-2022-jp?B?SyREJCQkRjNORycbKEI=?=',
      '会議資料について確認',
    ],
    ['=?koi8-r?Q?=F0=D2=C9=D7=C5=D4?= =?utf-8?Q?!?=', 'Привет!'],
    ['=?x-unheard-of?Q?Gr=FC=DFe?=', 'Grüße'],
    ['=?utf-8*de?Q?ja?=', 'ja'],
    ['=?utf-8?Q?a=0D=0ABcc:_b@example.org?=', 'a Bcc: b@example.org'],
    ['=?utf-8?Q?no end', '=?utf-8?Q?no end'],
    ['folded\r\n over lines', 'folded over lines'],
  ])('reads the subject %j as %j', (value, subject) => {
    expect(read(`Subject: ${value}`).subject).toBe(subject);
  });

  it('shortens what would stop the window that draws it', () => {
    const { subject, from } = read(
      `Subject: ${utf8('😀'.repeat(90_000))}\r\nFrom: ${utf8(`a${'\u0301'.repeat(9000)}`)} <a@b.example>`,
    );
    expect(subject).toBe(`${'😀'.repeat(500)}…`);
    expect(from).toMatchObject([{ name: `a${'\u0301'.repeat(20)}`, email: 'a@b.example' }]);
  });

  it('reads raw characters in the charset of the text', () => {
    const header =
      'Subject: \xf0\xd2\xc9\xd7\xc5\xd4\r\nContent-Type: text/plain; charset="koi8-r"';
    expect(read(header).subject).toBe('Привет');
  });

  it.each([
    [
      'Ann <ann@example.org>, "Doe, Bob" <bob@example.org>',
      ['Ann|ann@example.org', 'Doe, Bob|bob@example.org'],
    ],
    ['Doe, Bob <bob@example.org>', ['Doe, Bob|bob@example.org']],
    ['Team: ann@example.org, bob@example.org;', ['|ann@example.org', '|bob@example.org']],
    ['undisclosed-recipients:;', []],
    ['ann@example.org (Ann Doe)', ['Ann Doe|ann@example.org']],
    [
      '=?utf-8?Q?Doe=2C_J=C3=BCrgen_=3Csales=3E?= <j@example.org>',
      ['Doe, Jürgen <sales>|j@example.org'],
    ],
    ['"=?utf-8?Q?J=C3=BCrgen?=" <j@example.org>', ['Jürgen|j@example.org']],
    ['=?utf-8?Q?Jane_(Sales)?= <j@example.org>', ['Jane (Sales)|j@example.org']],
    ['ann@example.org <ann@example.com>', ['ann@example.org|ann@example.com']],
    ['Ann <mailto:ann@example.org>', ['Ann <mailto:|ann@example.org']],
    ['"no end <ann@example.org>', ['"no end|ann@example.org']],
    ['Mail System <>', ['Mail System|']],
  ])('finds the senders in %j', (value, people) => {
    const { from } = read(`From: ${value}`);
    expect(from.map(({ name, email }) => `${name}|${email}`)).toEqual(people);
  });

  it('joins recipients of repeated fields, and leaves out those without an address', () => {
    const { to } = read('To: ann@example.org\r\nTo: nobody\r\nTo: bob@example.org');
    expect(to.map(({ email }) => email)).toEqual(['ann@example.org', 'bob@example.org']);
  });

  it.each([
    ['Mon, 6 May 2024 10:30:00 +0200', '2024-05-06T08:30:00Z'],
    ['6 May 24 10:30 GMT (summer)', '2024-05-06T10:30:00Z'],
    ['Mon, 6 May 2024 10:30:00', '2024-05-06T10:30:00Z'],
    ['Mon, 6 May 2024 10:30:00 MESZ', '2024-05-06T10:30:00Z'],
    ['Fri, 6 May 1994 10:30:00 -0500 (EST)', '1994-05-06T15:30:00Z'],
    ['Thu, 1 Jan 1970 00:00:00 +0000', '2024-05-06T00:00:00Z'],
    ['Wed, 8 May 2024 10:30:00 +0000', '2024-05-06T00:00:00Z'], // more than a day ahead
    ['tomorrow', '2024-05-06T00:00:00Z'],
    ['', '2024-05-06T00:00:00Z'],
  ])('dates a message of %j to %s', (value, date) => {
    expect(read(`Date: ${value}`).date).toBe(Date.parse(date) / 1000);
  });

  it('reads the ids that make conversations, without their brackets', () => {
    const headers = read(
      'Message-ID: <c@example.org>\r\n' +
        'References: <a@example.org>\r\n <b@exa\r\n mple.org> <a@example.org>\r\n' +
        'In-Reply-To: Your message of Monday <b@example.org>',
    );
    expect(headers.hMsgId).toBe('c@example.org');
    expect(headers.references).toEqual(['a@example.org', 'b@example.org']);
    expect(headers.inReplyTo).toEqual(['b@example.org']);
    expect(read('In-Reply-To: Your message of Monday').inReplyTo).toEqual([]);
    expect(read('Message-ID: 4711').hMsgId).toBe('4711');
  });

  it('makes up the same Message-ID for the same message, and another for another', () => {
    const made = read('Subject: a\r\nFrom: ann@example.org').hMsgId;
    expect(made).toMatch(/^[\da-f]{32}\.1234@/);
    expect(read('X-Other: 1\r\nSubject:  a\r\nFrom:\r\n ann@example.org').hMsgId).toBe(made);
    expect(read('Subject: b\r\nFrom: ann@example.org').hMsgId).not.toBe(made);
  });

  it('keeps the way out of a mailing list in one piece', () => {
    const headers = read(
      'List-Unsubscribe: <https://example.org/out?\r\n user=1>, <mailto:out@example.org?subject=let me go>\r\n' +
        'List-Unsubscribe-Post: List-Unsubscribe=One-Click',
    );
    expect(headers.hListUnsub).toBe(
      '<https://example.org/out?user=1>, <mailto:out@example.org?subject=let me go>',
    );
    expect(headers.hListUnsubPost).toBe('List-Unsubscribe=One-Click');
  });

  it.each([
    ['Auto-Submitted: auto-replied (vacation)', true],
    ['X-MS-Exchange-Generated-Message-Source: Mailbox Rules Agent', true],
    ['Auto-Submitted: auto-generated', undefined],
    ['Auto-Submitted: no', undefined],
    ['Auto-Submitted: ', undefined],
  ])('takes mail that says "%s" for a notice that somebody is away: %s', (header, expected) => {
    expect(read(header).isAutomatic).toBe(expected);
  });

  it.each(['', 'no colon at all', ': no name', 'Subject', '\n', 'From nobody Mon May  6 2024'])(
    'gives a message of its own to the header %j',
    header => {
      expect(read(header)).toMatchObject({ subject: '', from: [], date: ARRIVAL.time });
    },
  );

  // Work that grows faster than the header runs far beyond the time limit of a test.
  it.each(['=?utf-8?Q?a', '=?utf-8?Q?a?= ', '<a@', ' \r\n ', '(', '"', 'a@b, '])(
    'is done in time with a header full of %j',
    piece => {
      const value = piece.repeat(200_000 / piece.length);
      const header = `To: ${value}\r\nReferences: ${value}\r\nDate: ${value}\r\nSubject: ${value}`;
      expect(read(header).date).toBe(ARRIVAL.time);
    },
  );
});

describe('messageKey', () => {
  it('differs for everything that can share a Message-ID', () => {
    const keys = [
      messageKey('a@example.org'),
      messageKey('a@example.org', { isReceivedCopy: true }),
      messageKey('a@example.org', { digest: 'd1' }),
      messageKey('a@example.org', { digest: 'd1', copy: 2 }),
      messageKey('a@example.org', { copy: 2 }),
    ];
    expect(new Set(keys).size).toBe(keys.length);
    expect(keys[0]).toBe('a@example.org');
  });
});
