import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createSecureContext, TLSSocket } from 'node:tls';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { startMailServer, type MailServer } from '../../../../testing/mail-server';
import { defaultAccounts } from '../../../../testing/mail-server/account';
import { makeCertificate } from '../../../../testing/mail-server/certificate';
import { freeAddress } from '../../../../testing/mail-server/dovecot';
import { logIn } from '../../../../testing/mail-server/log-in';
import type { MailRule, RuleCondition } from '../../mail-rules/mail-rule';
import { compileRulesToSieve } from '../../sieve/compile-rules';
import { summarizeSieveScript } from '../../sieve/script-summary';
import { imapUtf7 } from '../../utils/imap-utf7';
import { meetsRuleKeyword, serverForwardKeyword } from '../../utils/rule-keywords';
import { adoptStrip, fetchScripts, publishQuenbyScript } from './operations';
import { ManageSieveSession } from './session';

const trusted = vi.hoisted((): Buffer[] => []);
// A program is told whom to trust when it starts, and this one runs already.
vi.mock('node:tls', async importOriginal => {
  const tls = await importOriginal<typeof import('node:tls')>();
  return { ...tls, connect: (options: object) => tls.connect({ ...options, ca: trusted }) };
});

let server: MailServer;
beforeAll(async () => {
  server = await startMailServer({
    imap: { settings: 'lda_mailbox_autocreate = yes' },
    accounts: [...defaultAccounts, { email: 'cem@example.org', password: 'cem-secret' }],
  });
  trusted.push(readFileSync(server.certificateFile));
});
afterAll(() => server.stop());

const loginOf = (index: number) => {
  const { email, password } = server.accounts[index]!;
  return { host: server.imap.host, username: email, password };
};

const rule = (folder: string, conditions: readonly RuleCondition[]): MailRule => ({
  id: folder,
  name: folder,
  accountId: 'ann',
  conditionMode: 'all',
  conditions,
  actions: [
    { templateKey: 'changeFolder', value: folder },
    { templateKey: 'markAsRead', value: '' },
  ],
  disabled: false,
});

async function compile(rules: readonly MailRule[], { without = '' } = {}) {
  const { capabilities } = await fetchScripts(loginOf(0));
  return compileRulesToSieve(rules, {
    capabilities: capabilities.SIEVE!.replace(without, ''),
    resolveFolderPath: imapUtf7.encode,
    resolveRolePath: () => null,
  });
}

async function foldersWithMail(index: number): Promise<string[]> {
  const client = await logIn(server, server.accounts[index]);
  const folders = await client.list({ statusQuery: { messages: true, unseen: true } });
  client.close();
  return folders.filter(({ status }) => status!.messages).map(({ path }) => path);
}

describe('a server sorts mail by our rules', () => {
  const message = [
    'From: "Lind, Nora" <nora@example.com>',
    'To: Ann <ann@example.org>, "Boss" <boss@example.com>,',
    '\t=?utf-8?Q?J=C3=BCrgen?= <j@example.net>',
    'Cc: office@example.net, Cleo <c@example.net>',
    'List-Id: <friends.example.org>',
    'Subject: 50% *off* "today"',
    '',
    'Come and see.',
    '',
  ].join('\r\n');

  it('and finds people by address or name, wherever they stand in a header', async () => {
    const cases: [holds: boolean, ...condition: [string, string, string, string?]][] = [
      [true, 'to', 'equals', 'BOSS@example.com'],
      [true, 'to', 'equals', 'Ann'],
      [true, 'to', 'equals', 'boss'],
      [true, 'to', 'equals', 'JÜRGEN'],
      [true, 'to', 'contains', 'jÜr'],
      [true, 'cc', 'equals', 'Cleo'],
      [false, 'to', 'equals', 'Bos'],
      [true, 'anyRecipient', 'beginsWith', 'Bo'],
      [true, 'to', 'beginsWith', 'Jü'],
      [false, 'to', 'beginsWith', 'example'],
      [true, 'to', 'endsWith', 'oss'],
      [true, 'to', 'endsWith', 'example.com'],
      [false, 'to', 'endsWith', 'Bo'],
      [true, 'from', 'equals', 'Lind, Nora'],
      [false, 'from', 'beginsWith', 'Nora L'],
      [false, 'from', 'doesNotContain', 'Lind'],
      [false, 'replyTo', 'equals', 'nora@example.com'],
      [true, 'subject', 'beginsWith', '50% *O'],
      [true, 'subject', 'endsWith', '*off* "today"'],
      [false, 'subject', 'beginsWith', '50*'],
      [true, 'header', 'exists', '', ' List-Id '],
      [false, 'header', 'exists', '', 'X-Other'],
      [true, 'body', 'contains', 'AND see'],
    ];
    const nameOf = ([, ...condition]: (typeof cases)[number], index: number) =>
      `${index} ${condition.slice(0, 2).join(' ')} Größe & Maß`;
    const rules = cases.map((each, index) => {
      const [, templateKey, comparatorKey, value, field] = each;
      return rule(nameOf(each, index), [{ templateKey, comparatorKey, value, field }]);
    });
    // Then each rule that matches leaves a copy.
    const { script, localRules } = await compile(rules, { without: 'variables' });
    expect(localRules).toEqual([]);
    await publishQuenbyScript(loginOf(0), script);
    await server.receive('ann@example.org', message);
    const matching = cases.flatMap((each, index) => (each[0] ? [nameOf(each, index)] : []));
    expect((await foldersWithMail(0)).sort()).toEqual(matching.sort());

    const client = await logIn(server);
    expect(await client.status(matching[0]!, { unseen: true })).toMatchObject({ unseen: 0 });
    client.close();
  });

  it('into one folder, the last that a rule names before another one stops', async () => {
    const about = (value: string) => [{ templateKey: 'subject', comparatorKey: 'contains', value }];
    const rules = [
      rule('Offers', about('off')),
      rule('Half', about('50%')),
      // With variables on the server, this could be taken for an empty text.
      rule('Nothing', about('${folder}')),
      { ...rule('Stop', about('today')), actions: [{ templateKey: 'stopProcessing', value: '' }] },
      rule('Late', about('today')),
    ];
    const { script } = await compile(rules);
    await publishQuenbyScript(loginOf(2), script);
    await server.receive('cem@example.org', message);
    expect(await foldersWithMail(2)).toEqual(['Half']);
    expect(summarizeSieveScript(script).map(({ folder }) => folder)).toEqual([
      ...['Offers', 'Half', 'Nothing', undefined, 'Late'],
    ]);
  });

  it('and tells people and their computers what it has done, wherever the mail goes', async () => {
    const about = (value: string) => [{ templateKey: 'subject', comparatorKey: 'contains', value }];
    const header = (field: string) => [{ templateKey: 'header', comparatorKey: 'exists', field }];
    const doing = (name: string, conditions: RuleCondition[], ...actions: [string, string?][]) => ({
      ...rule(name, conditions),
      actions: actions.map(([templateKey, value]) => ({ templateKey, value })),
    });
    const expression = [{ templateKey: 'subject', comparatorKey: 'matchesExpression', value: 'a' }];
    const friends = doing('Friends', header('List-Id'), ['stopProcessing']);
    const late = doing('Late', header('List-Id'), ['forward', 'late@example.com']);
    const { script, localRules } = await compile([
      rule('Größe', about('off')),
      doing('Weekly', about('50%'), ['star'], ['forward', 'team@example.com']),
      friends,
      doing('Here', expression, ['moveToTrash']),
      late,
    ]);
    expect(localRules.map(({ id }) => id)).toEqual(['Here', 'Late']);
    await publishQuenbyScript(loginOf(2), script);
    await server.receive('cem@example.org', message);
    expect(server.received.map(({ to }) => to)).toEqual([['team@example.com']]);
    const client = await logIn(server, server.accounts[2]);
    await client.mailboxOpen('Größe');
    const [{ flags }] = await client.fetchAll('1:*', { flags: true });
    client.close();
    flags!.delete('\\Recent');
    expect([...flags!].sort()).toEqual(
      [
        ...['\\Flagged', '\\Seen', serverForwardKeyword('team@example.com')],
        ...[friends, late].map(meetsRuleKeyword),
      ].sort(),
    );
  });

  it('beside the script of another program, which keeps its place and its text', async () => {
    const other = new ManageSieveSession(server.imap.host);
    const theirs =
      'require "fileinto";\r\nif header :contains "Subject" "off" { fileinto "Offers"; }';
    await other.open('ben@example.org', 'ben-secret');
    await other.putScript('my "webmail"', theirs);
    await other.setActive('my "webmail"');
    const from = (value: string) => [{ templateKey: 'from', comparatorKey: 'contains', value }];

    for (const folder of ['First', 'Second']) {
      const { script } = await compile([rule(folder, from('nora'))]);
      const { scripts } = await publishQuenbyScript(loginOf(1), script);
      expect(scripts).toContainEqual({ name: 'quenby', active: false, body: script });
      const { body } = scripts.find(({ active }) => active)!;
      expect(body).toContain(theirs);
      expect(body!.match(/include :personal "quenby"/g)).toHaveLength(1);
    }
    await server.receive('ben@example.org', message);
    expect((await foldersWithMail(1)).sort()).toEqual(['Offers', 'Second']);

    // What the server refuses changes nothing there.
    const before = await fetchScripts(loginOf(1));
    await expect(publishQuenbyScript(loginOf(1), 'nonsense;')).rejects.toThrow(
      /^The server rejected the generated rules: Server refused: NO /,
    );
    expect(await fetchScripts(loginOf(1))).toEqual(before);

    await other.putScript('my "webmail"', `${webmailFilter('a1')}${webmailFilter('a12')}`);
    expect(await adoptStrip(loginOf(1), ['a1', 'b'])).toBe(1);
    expect(await other.getScript('my "webmail"')).toBe(webmailFilter('a12'));
    expect(await adoptStrip(loginOf(1), ['a1'])).toBe(0);
    other.close();
  });

  it('with a certificate that nobody has proved only where the person allows that', async () => {
    const known = trusted.splice(0);
    await expect(fetchScripts(loginOf(0))).rejects.toThrow('certificate');
    const allowed = await fetchScripts({ ...loginOf(0), allowsUnprovenCertificate: true });
    expect(allowed.capabilities).toHaveProperty('SIEVE');
    trusted.push(...known);
  });

  it('but for nobody with a wrong password', async () => {
    await expect(fetchScripts({ ...loginOf(0), password: 'guess' })).rejects.toThrow(
      /^Server refused: NO /,
    );
  });
});

const webmailFilter = (id: string) =>
  `/*\r\nBEGIN:FILTER:${id}\r\nBEGIN:HEADER\r\ne30=\r\nEND:HEADER\r\n*/\r\nkeep;\r\n/* END:FILTER */\r\n`;

describe('a server that cannot be trusted', () => {
  const host = freeAddress();
  const folder = mkdtempSync(join(tmpdir(), 'quenby-sieve-'));
  const files = makeCertificate(folder, [host]);
  const [cert, key] = [readFileSync(files.certificate), readFileSync(files.key)];
  const sockets: Socket[] = [];
  let heard: string[] = [];
  /** What it says instead of "OK", by the first word of the command. */
  let answers: Record<string, string> = {};
  const listen = (socket: Socket) => {
    socket.on('data', data => {
      const command = String(data).split(/\s/, 1)[0]!;
      heard.push(command);
      socket.write(answers[command] ?? 'OK\r\n');
      if (command !== 'STARTTLS') return;
      socket.removeAllListeners('data');
      const secure = new TLSSocket(socket, {
        isServer: true,
        secureContext: createSecureContext({ cert, key }),
      });
      secure.on('error', () => {});
      secure.once('secure', () => secure.write('"SIEVE" "fileinto"\r\nOK\r\n'));
      listen(secure);
    });
  };
  const imposter = createServer(socket => {
    sockets.push(socket);
    socket.on('error', () => {});
    socket.write('"SIEVE" "everything"\r\nOK\r\n');
    listen(socket);
  });
  beforeAll(async () => {
    trusted.push(cert);
    await new Promise<void>(resolve => imposter.listen(4190, host, resolve));
  });
  afterAll(() => {
    for (const socket of sockets) socket.destroy();
    imposter.close();
    rmSync(folder, { recursive: true });
  });
  const login = { host, username: 'ann', password: 'secret' };

  it('gets no password after words in between', async () => {
    heard = [];
    answers = { STARTTLS: 'OK\r\n"SIEVE" "vacation"\r\nOK\r\n' };
    await expect(fetchScripts(login)).rejects.toThrow('before it could do so securely');
    expect(heard).toEqual(['STARTTLS']);
  });

  it('cannot fill the memory with an answer that has no end', async () => {
    answers = { LISTSCRIPTS: `"${'a'.repeat(60_000)}"\r\n`.repeat(300) };
    await expect(fetchScripts(login)).rejects.toThrow('sends too much');
  });

  it('loses no script that it did not show', async () => {
    heard = [];
    answers = { LISTSCRIPTS: '"theirs" ACTIVE\r\nOK\r\n' };
    await expect(publishQuenbyScript(login, 'keep;')).rejects.toThrow('could not be read');
    expect(heard.filter(command => command === 'PUTSCRIPT')).toHaveLength(1);
    answers = { LISTSCRIPTS: 'OK\r\n' };
    await expect(publishQuenbyScript(login, 'keep;')).rejects.toThrow('does not list all');
    expect(heard).not.toContain('SETACTIVE');
    answers = {};
    expect(await fetchScripts(login)).toEqual({ scripts: [], capabilities: { SIEVE: 'fileinto' } });
  });
});
