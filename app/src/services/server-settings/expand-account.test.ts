import { beforeEach, expect, it, vi } from 'vitest';
import { Account } from '../../flux/models/account';
import { expandAccountWithCommonSettings } from './expand-account';

/** All that can be asked about a domain. */
const network = vi.hoisted(() => ({
  mxRecords: [] as string[],
  files: {} as Record<string, string>,
  asked: [] as string[],
}));
const settings = vi.hoisted(() => ({ containerFolder: '' }));

vi.mock('../../flux/stores/account-store', () => ({
  AccountStore: { containerFolderDefaultGetter: () => settings.containerFolder },
}));
vi.mock('../../platform/mx-records', () => ({
  async mxRecordsForDomain(domain: string) {
    network.asked.push(domain);
    return network.mxRecords;
  },
}));
vi.mock('../../platform/http-client', () => ({
  async fetchFromAnywhere(address: string) {
    network.asked.push(address);
    const text = network.files[address];
    return new Response(text ?? 'Not here', { status: text === undefined ? 404 : 200 });
  },
}));

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  Object.assign(network, { mxRecords: [], files: {}, asked: [] });
  settings.containerFolder = '';
});

const accountOf = (emailAddress: string, more: object = {}) =>
  new Account({ emailAddress, provider: 'imap', settings: { imap_password: 'secret', ...more } });

/** "host:port security user" for each server. */
function servers({ settings }: Account) {
  return (['imap', 'smtp'] as const).map(protocol =>
    ['host', 'port', 'security', 'username']
      .map(name => String(settings[`${protocol}_${name}`]))
      .join(' '),
  );
}

it.each([
  {
    title: 'a known provider, whatever the case of the domain',
    email: 'Ann@GMail.com',
    found: [
      'imap.gmail.com 993 SSL / TLS Ann@GMail.com',
      'smtp.gmail.com 587 STARTTLS Ann@GMail.com',
    ],
  },
  {
    title: 'a provider that takes the mail of the domain',
    email: 'ann@shop.example',
    mxRecords: ['aspmx.l.google.com'],
    found: [
      'imap.gmail.com 993 SSL / TLS ann@shop.example',
      'smtp.gmail.com 587 STARTTLS ann@shop.example',
    ],
  },
  {
    title: 'the same by the one host that it names today',
    email: 'ann@shop.example',
    mxRecords: ['smtp.google.com'],
    found: [
      'imap.gmail.com 993 SSL / TLS ann@shop.example',
      'smtp.gmail.com 587 STARTTLS ann@shop.example',
    ],
  },
  {
    title: "a provider that has other servers for domains of one's own, in each region",
    email: 'ann@shop.example',
    mxRecords: ['mx2.zoho.eu'],
    found: [
      'imappro.zoho.eu 993 SSL / TLS ann@shop.example',
      'smtppro.zoho.eu 465 SSL / TLS ann@shop.example',
    ],
  },
  {
    title: 'its servers for everybody else',
    email: 'ann@zohomail.eu',
    mxRecords: ['mx.zoho.eu'],
    found: [
      'imap.zoho.eu 993 SSL / TLS ann@zohomail.eu',
      'smtp.zoho.eu 465 SSL / TLS ann@zohomail.eu',
    ],
  },
  {
    title: 'the servers for people, where a provider has others for firms',
    email: '12345@qq.com',
    found: ['imap.qq.com 993 SSL / TLS 12345@qq.com', 'smtp.qq.com 465 SSL / TLS 12345@qq.com'],
  },
  {
    title: 'a provider with servers for each domain',
    email: 'ann@shop.example',
    mxRecords: ['mx1.ovh.net'],
    found: [
      'mail.shop.example 993 SSL / TLS ann@shop.example',
      'mail.shop.example 465 SSL / TLS ann@shop.example',
    ],
  },
  {
    title: 'a provider of which this is another domain, and which wants short user names',
    email: 'ann@tlen.pl',
    found: ['poczta.o2.pl 993 SSL / TLS ann', 'poczta.o2.pl 465 SSL / TLS ann'],
  },
  {
    title: 'servers that are named by the domain',
    email: 'ann@inbox.lv',
    found: ['mail.inbox.lv 993 SSL / TLS ann@inbox.lv', 'mail.inbox.lv 465 SSL / TLS ann@inbox.lv'],
  },
  {
    title: 'what most providers call their servers',
    email: 'ann@shop.example',
    found: [
      'imap.shop.example 993 SSL / TLS ann@shop.example',
      'smtp.shop.example 465 SSL / TLS ann@shop.example',
    ],
  },
])('finds $title', async ({ email, mxRecords = [], found }) => {
  network.mxRecords = mxRecords;
  const account = await expandAccountWithCommonSettings(accountOf(email));
  expect(servers(account)).toEqual(found);
  expect(account.settings).toMatchObject({ imap_password: 'secret', smtp_password: 'secret' });
});

const server = (type: string, host: string, port: number, more = '') => {
  const tag = type === 'smtp' ? 'outgoingServer' : 'incomingServer';
  return `<${tag} type="${type}"><hostname>${host}</hostname><port>${port}</port>${more}</${tag}>`;
};
const provider = (id: string, ...servers: string[]) =>
  `<emailProvider id="${id}">${servers.join('')}</emailProvider>`;
const fallback = [
  'imap.shop.example 993 SSL / TLS ann@shop.example',
  'smtp.shop.example 465 SSL / TLS ann@shop.example',
];

it.each([
  {
    title: 'names its servers',
    providers: [
      provider(
        'shop.example',
        server('pop3', 'pop.host.example', 995),
        server('imap', 'in.host.example', 143, '<socketType>plain</socketType>'),
        server('smtp', 'out.host.example', 587, '<username>%EMAILLOCALPART%</username>'),
      ),
    ],
    found: ['in.host.example 143 none ann@shop.example', 'out.host.example 587 STARTTLS ann'],
  },
  {
    title: 'only offers to have mail fetched away',
    providers: [
      provider(
        'x',
        server('pop3', 'pop.host.example', 995),
        server('smtp', 'out.host.example', 25),
      ),
    ],
    found: [
      'imap.shop.example undefined undefined undefined',
      'out.host.example 25 STARTTLS ann@shop.example',
    ],
  },
  {
    title: 'speaks of others only',
    providers: [provider('a.example'), provider('b.example')],
    found: fallback,
  },
  { title: 'names no servers', providers: [provider('shop.example')], found: fallback },
  { title: 'answers with something else', providers: ['<br>'], found: fallback },
])('asks a domain itself, which $title', async ({ providers, found }) => {
  const address = 'https://shop.example/.well-known/autoconfig/mail/config-v1.1.xml';
  network.files[address] = `<clientConfig version="1.1">${providers.join('')}</clientConfig>`;
  const account = await expandAccountWithCommonSettings(accountOf('ann@shop.example'));
  expect(servers(account)).toEqual(found);
  const first = 'https://autoconfig.shop.example/mail/config-v1.1.xml';
  expect(network.asked).toEqual(['shop.example', first, address]);
});

it('leaves what the account has already, and the account itself', async () => {
  settings.containerFolder = 'Mail';
  const account = accountOf('ann@shop.example', { smtp_password: 'other', imap_host: '10.0.0.1' });
  const found = await expandAccountWithCommonSettings(account);
  expect(found.settings).toMatchObject({ smtp_password: 'other', container_folder: 'Mail' });
  expect(found.settings).toMatchObject({ imap_host: '10.0.0.1', smtp_host: 'smtp.shop.example' });
  expect(account.settings.smtp_host).toBeUndefined();
});

it('asks nobody about a mailbox of the hosted service', async () => {
  const account = await expandAccountWithCommonSettings(accountOf('ann@gmail.com'), {
    kestovaOnly: true,
  });
  expect(servers(account)).toEqual([
    'mail.kestova.example 993 SSL / TLS ann@gmail.com',
    'mail.kestova.example 465 SSL / TLS ann@gmail.com',
  ]);
  expect(network.asked).toEqual([]);
});
