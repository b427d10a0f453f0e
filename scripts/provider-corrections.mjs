/** Where the published table of mail providers is out of date. Doing it twice changes nothing. */
export function corrected(providers) {
  const table = structuredClone(providers);
  const { qq, mail, mailru, gmail, mobileme: icloud } = table;
  // The servers that it names are for firms.
  qq.servers.imap[0].hostname = 'imap.qq.com';
  qq.servers.smtp[0].hostname = 'smtp.qq.com';
  // The first one counts.
  mail.servers.smtp.sort((one, other) => (other.port === 465) - (one.port === 465));
  mailru.servers.imap.sort((one, other) => other.port - one.port);
  addHosts(gmail, ['smtp\\.google\\.com']);
  addHosts(icloud, ['mx0[12]\\.mail\\.icloud\\.com']);
  return { ...table, ...zohoByRegion() };
}

/** Those that take the mail of domains of one's own. */
function addHosts(provider, patterns) {
  provider['mx-match'] = [...new Set([...(provider['mx-match'] ?? []), ...patterns])];
}

/** Each region has servers of its own, and others for domains of one's own. */
function zohoByRegion() {
  const regions = ['com', 'eu', 'in', 'com.au'];
  const servers = (kind, region) => ({
    imap: [{ port: 993, hostname: `imap${kind}.zoho.${region}`, ssl: true }],
    smtp: [{ port: 465, hostname: `smtp${kind}.zoho.${region}`, ssl: true }],
  });
  const people = regions.map(region => [
    region === 'com' ? 'zoho' : `zoho ${region}`,
    {
      servers: servers('', region),
      'domain-match': [`zoho(?:mail)?\\.${region.replace('.', '\\.')}`],
    },
  ]);
  const firms = regions.map(region => [
    `zoho ${region}, own domains`,
    {
      servers: servers('pro', region),
      'mx-match': [`.+\\.zoho\\.${region.replace('.', '\\.')}`],
    },
  ]);
  return Object.fromEntries([...people, ...firms]);
}
