/**
 * Makes the tables in which account setup looks up the servers of a mailbox.
 *
 *   node scripts/provider-tables.mjs FOLDER
 *
 * The folder holds what others have published: `mail-providers.json`, the provider table of the
 * MailCore 2 library, and `isp-servers.json`, the servers in Mozilla's ISP database as a list of
 * {id, domains, servers: [{type, hostname, port, socketType, username}, …]}.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { format, resolveConfig } from 'prettier';
import { root } from './project.mjs';
import { corrected } from './provider-corrections.mjs';

const SECURITIES = { SSL: 'SSL / TLS', STARTTLS: 'STARTTLS', plain: 'none' };
const USER_FORMATS = { '%EMAILADDRESS%': 'email', '%EMAILLOCALPART%': 'email-without-domain' };

/** Accounts at a domain of their own are found by the name of their provider. */
const DOMAINS_OF_PROVIDERS = {
  gmail: 'gmail.com',
  icloud: 'icloud.com',
  fastmail: 'messagingengine.com',
  gmx: 'gmx.com',
  office365: 'office365.com',
  outlook: 'outlook.com',
  yahoo: 'yahoo.com',
};

const folder = process.argv[2];
if (!folder) throw new Error('In which folder are the published tables?');
const read = async name => JSON.parse(await readFile(join(folder, name), 'utf8'));
await write('mailcore-provider-settings', corrected(withImap(await read('mail-providers.json'))));
await write('quenby-provider-settings', settingsByDomain(await read('isp-servers.json')));

async function write(name, table) {
  const path = join(root, 'app', 'src', 'services', 'server-settings', 'data', `${name}.json`);
  const style = await resolveConfig(path);
  await writeFile(path, await format(JSON.stringify(table), { ...style, filepath: path }));
  console.log(`${name}: ${Object.keys(table).length} entries`);
}

/** In the order of the file, which decides when several match. */
function withImap(providers) {
  return Object.fromEntries(Object.entries(providers).filter(([, { servers }]) => servers.imap));
}

/** A provider's settings stand at its first domain, and its other domains refer to that one. */
function settingsByDomain(providers) {
  const table = {};
  for (const { domains, servers } of providers) {
    const settings = { ...settingsFor('imap', servers), ...settingsFor('smtp', servers) };
    if (!settings.imap_host || !settings.smtp_host) continue;
    const [first, ...others] = domains.filter(domain => !table[domain]);
    if (!first) continue;
    table[first] = settings;
    for (const domain of others) table[domain] = { alias: first };
  }
  for (const [provider, domain] of Object.entries(DOMAINS_OF_PROVIDERS)) {
    // An alias is followed once only.
    if (table[domain]) table[provider] = { alias: table[domain].alias ?? domain };
    else console.warn(`There is no ${domain} for the provider "${provider}"`);
  }
  return table;
}

/** Of the first server that asks for a user name that can be told from the address. */
function settingsFor(protocol, servers) {
  const server = servers.find(({ type, username }) => type === protocol && USER_FORMATS[username]);
  if (!server) return {};
  return {
    [`${protocol}_host`]: server.hostname,
    [`${protocol}_port`]: String(server.port),
    [`${protocol}_security`]: SECURITIES[server.socketType],
    [`${protocol}_user_format`]: USER_FORMATS[server.username],
  };
}
