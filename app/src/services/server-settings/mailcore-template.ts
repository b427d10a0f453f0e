import type { Account } from '../../flux/models/account';
import providers from './data/mailcore-provider-settings.json';
import { domainOf } from './address-parts';
import { passwordsOf, type FoundSettings } from './filled-account';
import type { MailProtocol } from './standard-ports';

interface Server {
  /** "{domain}" stands for that of the address. */
  readonly hostname?: string;
  readonly port?: number;
  readonly ssl?: boolean;
  readonly tls?: boolean;
  readonly starttls?: boolean;
}

export interface MailcoreTemplate {
  readonly servers: Readonly<Partial<Record<MailProtocol, readonly Server[]>>>;
  /** Regular expressions for the whole domain, and for a whole host that takes its mail. */
  readonly 'domain-match'?: readonly string[];
  readonly 'mx-match'?: readonly string[];
}

const templates: readonly MailcoreTemplate[] = Object.values(providers);

/** The first provider that has the domain, or takes its mail. */
export function mailcoreTemplateFor(
  domain: string,
  mxRecords: readonly string[],
): MailcoreTemplate | undefined {
  return templates.find(
    template =>
      matches(template['domain-match'], [domain]) || matches(template['mx-match'], mxRecords),
  );
}

function matches(patterns: readonly string[] = [], texts: readonly string[]): boolean {
  return patterns.some(pattern => {
    const whole = new RegExp(`^(?:${pattern})$`);
    return texts.some(text => whole.test(text));
  });
}

export function settingsFromMailcore(template: MailcoreTemplate, account: Account): FoundSettings {
  return {
    ...settingsFor('imap', template, account),
    ...settingsFor('smtp', template, account),
    ...passwordsOf(account),
    container_folder: '',
  };
}

function settingsFor(
  protocol: MailProtocol,
  { servers }: MailcoreTemplate,
  { emailAddress }: Account,
): FoundSettings {
  const server = servers[protocol]?.[0] ?? {};
  return {
    [`${protocol}_host`]: (server.hostname ?? '').replace('{domain}', () => domainOf(emailAddress)),
    [`${protocol}_port`]: server.port,
    [`${protocol}_username`]: emailAddress,
    [`${protocol}_security`]: securityOf(server),
    [`${protocol}_allow_insecure_ssl`]: false,
  };
}

function securityOf({ starttls, ssl, tls }: Server): string {
  if (starttls) return 'STARTTLS';
  return ssl || tls ? 'SSL / TLS' : 'none';
}
