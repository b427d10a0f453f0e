import { KESTOVA_MAIL, KESTOVA_PRESET } from '../../config/service-addresses';
import type { Account } from '../../flux/models/account';
import providers from './data/quenby-provider-settings.json';
import { domainOf, localPartOf } from './address-parts';
import { passwordsOf, type FoundSettings } from './filled-account';
import { completedConnection, type MailProtocol } from './standard-ports';

/**
 * "%EMAILDOMAIN%" in a host stands for the domain of the address. The user name is the address, or
 * what stands before its "@".
 */
export interface ProviderTemplate {
  readonly imap_host: string;
  readonly imap_port?: string | number;
  readonly imap_security?: string;
  readonly imap_user_format?: string;
  readonly imap_allow_insecure_ssl?: boolean;
  readonly smtp_host: string;
  readonly smtp_port?: string | number;
  readonly smtp_security?: string;
  readonly smtp_user_format?: string;
  readonly smtp_allow_insecure_ssl?: boolean;
  readonly container_folder?: string;
  /** The password is good for mail alone, and not for calendars and address books. */
  readonly mail_only?: boolean;
}

type Entry = ProviderTemplate | { readonly alias: string };

const kestova: ProviderTemplate = {
  imap_host: KESTOVA_PRESET,
  imap_port: KESTOVA_MAIL?.imapPort ?? 993,
  imap_security: 'SSL / TLS',
  imap_user_format: 'email',
  smtp_host: KESTOVA_PRESET,
  smtp_port: KESTOVA_MAIL?.smtpPort ?? 465,
  smtp_security: 'SSL / TLS',
  smtp_user_format: 'email',
  mail_only: true,
  ...(KESTOVA_MAIL?.allowsUnprovenCertificate && {
    imap_allow_insecure_ssl: true,
    smtp_allow_insecure_ssl: true,
  }),
};

const entries = new Map<string, Entry>([...Object.entries(providers), [KESTOVA_PRESET, kestova]]);

/** The entry of a domain or a provider. */
export function providerTemplateFor(name: string): ProviderTemplate | undefined {
  const entry = entries.get(name);
  if (!entry || !('alias' in entry)) return entry;
  return entries.get(entry.alias) as ProviderTemplate | undefined;
}

/** What most providers call their servers. */
export function fallbackTemplate(domain: string): ProviderTemplate {
  return {
    imap_host: `imap.${domain}`,
    imap_user_format: 'email',
    smtp_host: `smtp.${domain}`,
    smtp_user_format: 'email',
    container_folder: '',
  };
}

export function settingsFromProvider(template: ProviderTemplate, account: Account): FoundSettings {
  return {
    ...settingsFor('imap', template, account),
    ...settingsFor('smtp', template, account),
    ...passwordsOf(account),
    container_folder: template.container_folder,
    ...(template.mail_only && { mail_only: true }),
  };
}

function settingsFor(
  protocol: MailProtocol,
  template: ProviderTemplate,
  { emailAddress }: Account,
): FoundSettings {
  const { port, security } = completedConnection(protocol, {
    port: template[`${protocol}_port`],
    security: template[`${protocol}_security`],
  });
  const host = template[`${protocol}_host`];
  return {
    [`${protocol}_host`]: host.replace('%EMAILDOMAIN%', () => domainOf(emailAddress)),
    [`${protocol}_port`]: port,
    [`${protocol}_username`]: usernameOf(emailAddress, template[`${protocol}_user_format`]),
    [`${protocol}_security`]: security,
    [`${protocol}_allow_insecure_ssl`]: template[`${protocol}_allow_insecure_ssl`] ?? false,
  };
}

function usernameOf(emailAddress: string, format: string | undefined): string | undefined {
  if (format === 'email') return emailAddress;
  return format === 'email-without-domain' ? localPartOf(emailAddress) : undefined;
}
