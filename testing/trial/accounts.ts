import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { MailServer } from '../mail-server';

/** The two addresses of the person whose mail the trial shows. */
export const trialAccounts = [
  { email: 'nora@example.org', password: 'garden-gate', life: 'private' },
  { email: 'nora.lind@fieldwork.example', password: 'silver-birch', life: 'work' },
] as const;

/** Further addresses of the first, of which another than its own is for new letters. */
const identities = {
  aliases: [
    'Nora Lind <shop@lind.example>',
    'Lind Gardens <gardens@lind.example>',
    'Nora Lind <choir@lind.example>',
  ],
  defaultAlias: 'Lind Gardens <gardens@lind.example>',
  autoaddress: { type: 'bcc', value: 'jonas@lindwerk.example' },
};

/** The mailbox of her parents, which she looks after. It has mail only. */
export const parentsAccount = {
  email: 'kerstin.lind@example.net',
  password: 'apple-cake',
  life: 'parents',
} as const;

/** Her brother, who looks after it as well. He has no other at the hosted service. */
export const brother = { email: 'jonas.lind@example.net', password: 'paper-boat' } as const;

/** Takes the place of the person who would fill in the account setup. */
const addAccounts = (accounts: readonly object[], seenTips: readonly string[]) => `
const { Account, AccountStore } = require('quenby-exports');

exports.activate = async () => {
  // Later the window opens for a person who adds or renews an account.
  if (AccountStore.accounts().length > 0) return;
  AppEnv.config.set('core.tutorial.seen', ${JSON.stringify(seenTips)});
  for (const account of ${JSON.stringify(accounts)}) {
    await AccountStore.addAccount(new Account(account));
  }
  window.quenbyHost.send('account-setup-successful');
};
exports.deactivate = () => {};
`;

/**
 * Lets the client set up the accounts when it first starts, through its own account store. The
 * configuration directory gets a package for that, which works in the setup window only.
 */
export async function setUpAccounts(
  configDir: string,
  server: MailServer,
  {
    davUrl,
    seenTips = [],
    isTrial = false,
  }: {
    /** Where their calendars and contacts lie, when they have any. */
    readonly davUrl?: string;
    readonly seenTips?: readonly string[];
    /** With the parents' mailbox, and with further addresses and copies, which tests would count in each letter. */
    readonly isTrial?: boolean;
  } = {},
): Promise<void> {
  const owned = isTrial ? [...trialAccounts, parentsAccount] : trialAccounts;
  const accounts = owned.map(({ email, password, life }) => ({
    id: life,
    name: life === 'parents' ? 'Kerstin Lind' : 'Nora Lind',
    provider: 'imap',
    emailAddress: email,
    label: email,
    ...(isTrial && life === 'private' && identities),
    settings: {
      ...settingsFor('imap', server.imap, email, password),
      ...settingsFor('smtp', server.smtp, email, password),
      ...(davUrl && life !== 'parents' && { dav_url: davUrl }),
    },
  }));
  const folder = join(configDir, 'packages', 'trial-accounts');
  await mkdir(folder, { recursive: true });
  await writeFile(
    join(folder, 'package.json'),
    JSON.stringify({
      name: 'trial-accounts',
      main: 'main.js',
      engines: { quenby: '*' },
      windowTypes: { onboarding: true },
      syncInit: true,
    }),
  );
  await writeFile(join(folder, 'main.js'), addAccounts(accounts, seenTips));
}

const settingsFor = (
  service: 'imap' | 'smtp',
  { host, port }: { readonly host: string; readonly port: number },
  username: string,
  password: string,
) => ({
  [`${service}_host`]: host,
  [`${service}_port`]: port,
  [`${service}_username`]: username,
  [`${service}_password`]: password,
  [`${service}_security`]: 'none',
});
