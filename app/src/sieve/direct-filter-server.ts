import type { Account } from '../flux/models/account';
import { KeyManager } from '../key-manager';
import { ManageSieveClient, type ServerScript } from '../platform/managesieve';
import type { FilterServer } from './filter-server';
import { NoFilterServer } from './no-filter-server';
import { QUENBY_SCRIPT_NAME, runningQuenbyScript } from './quenby-script';

/** The desktop build talks with the mail server itself. */
export async function directFilterServer(account: Account): Promise<FilterServer> {
  const { settings, emailAddress } = await KeyManager.insertAccountSecrets(account);
  const { imap_host: host, imap_password: password } = settings;
  if (!host) throw new NoFilterServer('This account has no ManageSieve host.');
  if (!password) throw new NoFilterServer('This account has no IMAP password for ManageSieve.');
  const allowsUnprovenCertificate = settings.imap_allow_insecure_ssl === true;
  const client = new ManageSieveClient(host, { allowsUnprovenCertificate });
  const username = settings.imap_username || emailAddress;
  return {
    async state() {
      const { scripts, capabilities } = await client.fetchScripts(username, password);
      const quenbyScript = runningQuenbyScript(scripts);
      // Ours also runs when another script includes it.
      const runs = ({ name, active }: ServerScript) =>
        active || (name === QUENBY_SCRIPT_NAME && quenbyScript !== null);
      return {
        capabilities: capabilities.SIEVE ?? '',
        activeScript: scripts.find(({ active }) => active)?.body ?? '',
        inactiveScripts: scripts.filter(script => !runs(script)).map(({ name }) => name),
        runsQuenbyScript: quenbyScript !== null,
        quenbyScript: quenbyScript ?? undefined,
      };
    },
    async publish(script) {
      await client.publishQuenbyScript(username, password, script);
    },
    async removeFilters(filterIds) {
      await client.adoptStrip(username, password, filterIds);
    },
  };
}
