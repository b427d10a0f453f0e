import { execFileSync } from 'node:child_process';
import type { ServerUser } from './server-user';

/** What the server offers. The defaults play a well-equipped server. */
export interface ImapOptions {
  /**
   * Folders that every account has from the start, with their special use: `{ Gesendet: '\\Sent' }`.
   * null means a folder without one.
   */
  readonly folders?: Readonly<Record<string, SpecialUse | null>>;
  /** False: the folders are there, but their uses are not told. */
  readonly specialUse?: boolean;
  /** Capabilities to leave out: MOVE, UIDPLUS, CONDSTORE, QRESYNC, IDLE, ... */
  readonly without?: readonly string[];
  /** The whole list of capabilities, when leaving some out is not enough. */
  readonly capabilities?: string;
  /** Plays the poorest server that the protocol allows, on the port without TLS. */
  readonly isPoor?: boolean;
  /** Says that its folders are labels of one large mailbox, on the port without TLS. */
  readonly hasLabels?: boolean;
  /**
   * How it finds messages by their Message-ID, on the port without TLS: only when asked for it in angle brackets, or
   * not at all, as it refuses the search. Otherwise always.
   */
  readonly findsMessageIds?: 'in brackets' | 'never';
  /**
   * Has a folder that only repeats what lies in all others: its use is told as the standard says, or it is only marked
   * in the listing.
   */
  readonly allMail?: 'announced' | 'marked';
  /** Between the parts of a folder's path. */
  readonly separator?: '/' | '.';
  /** What all paths but INBOX begin with, as "INBOX." on many servers. */
  readonly prefix?: string;
  /** How folders lie on the disk; "maildir++" allows no dot in names. */
  readonly layout?: 'fs' | 'maildir++';
  /** False: no TLS port and no STARTTLS. */
  readonly tls?: boolean;
  /** The most that one account may hold, such as "10M". */
  readonly quota?: string;
  /** Folders can be closed to their readers. */
  readonly hasFolderRights?: boolean;
  /** Further settings in Dovecot's own words. */
  readonly settings?: string;
}

export type SpecialUse =
  '\\Drafts' | '\\Sent' | '\\Archive' | '\\Junk' | '\\Trash' | '\\All' | '\\Flagged';

const defaultFolders: NonNullable<ImapOptions['folders']> = {
  Drafts: '\\Drafts',
  Sent: '\\Sent',
  Archive: '\\Archive',
  Junk: '\\Junk',
  Trash: '\\Trash',
};

/** What Dovecot 2.3 offers after the login. */
const allCapabilities =
  'IMAP4rev1 SASL-IR LOGIN-REFERRALS ID ENABLE IDLE SORT SORT=DISPLAY THREAD=REFERENCES THREAD=REFS ' +
  'THREAD=ORDEREDSUBJECT MULTIAPPEND URL-PARTIAL CATENATE UNSELECT CHILDREN NAMESPACE UIDPLUS ' +
  'LIST-EXTENDED I18NLEVEL=1 CONDSTORE QRESYNC ESEARCH ESORT SEARCHRES WITHIN CONTEXT=SEARCH ' +
  'LIST-STATUS BINARY MOVE SNIPPET=FUZZY PREVIEW=FUZZY PREVIEW STATUS=SIZE SAVEDATE LITERAL+ NOTIFY ' +
  'SPECIAL-USE QUOTA';

function capabilities(options: ImapOptions): string {
  if (options.capabilities !== undefined) return options.capabilities;
  if (options.isPoor) return 'IMAP4rev1';
  const missing = new Set(options.without);
  if (options.specialUse === false) missing.add('SPECIAL-USE');
  // Asked for more than the names, Dovecot would leave the marks out.
  if (options.allMail === 'marked') {
    for (const name of ['SPECIAL-USE', 'LIST-EXTENDED', 'LIST-STATUS']) missing.add(name);
  }
  return `${allCapabilities}${options.hasLabels ? ' X-GM-EXT-1' : ''}`
    .split(' ')
    .filter(name => !missing.has(name))
    .join(' ');
}

export interface Place {
  /** Holds the configuration, the users file, the mail and all that the server writes. */
  readonly folder: string;
  /** The address to listen on; the server's own sockets are kept apart by it too. */
  readonly host: string;
  readonly user: ServerUser;
  /** Takes what filters forward. */
  readonly forwardTo: string;
}

export const imapPort = 10143;
export const imapTlsPort = 10993;
export const sievePort = 14190;

/** Where Debian keeps it; not everybody has that on the path. */
export const dovecotEnvironment = { PATH: `${process.env.PATH}:/usr/sbin` };

let version: string | undefined;

/** Many settings have other names from 2.4 on. Asked once: each test of the engine starts a server of its own. */
function isOld(): boolean {
  const env = dovecotEnvironment;
  version ??= execFileSync('dovecot', ['--version'], { encoding: 'utf8', env });
  return version.startsWith('2.3');
}

/** Where the server reads what a folder of all mail repeats. */
export const allMailFile = 'virtual/All/dovecot-virtual';

function allMailNamespace(folder: string, separator: string): string {
  const place = isOld()
    ? `location = virtual:${folder}/virtual:INDEX=${folder}/repeated/%Lu`
    : `mail_driver = virtual
  mail_path = ${folder}/virtual
  mail_index_path = ${folder}/repeated/%{user | lower}`;
  return `
namespace repeated {
  separator = ${separator}
  prefix = Repeated${separator}
  ${place}
  mailbox All {
    special_use = \\All
  }
}`;
}

export function dovecotConfig(place: Place, options: ImapOptions): string {
  const { folder, host, user } = place;
  const { separator = '/', prefix = '', tls = true } = options;
  const { specialUse = !options.isPoor } = options;
  const folders = Object.entries(options.folders ?? defaultFolders).map(
    ([name, use]) => `  mailbox "${name}" {
    auto = subscribe
    ${specialUse && use ? `special_use = ${use}` : ''}
  }`,
  );
  const oneForAll = isOld() ? 'service_count = 0' : 'restart_request_count = unlimited';
  return `${isOld() ? oldSettings(place, options) : newSettings(place, options)}
base_dir = ${folder}/${host}
state_dir = ${folder}/${host}
log_path = ${folder}/log
listen = ${host}

default_internal_user = ${user.name}
default_internal_group = ${user.group}
default_login_user = ${user.name}
mail_uid = ${user.name}
mail_gid = ${user.group}
first_valid_uid = 1

ssl = ${tls ? 'yes' : 'no'}
auth_failure_delay = 0
mail_max_userip_connections = 100
# New mail is noticed at once by the system's file events; this is for what they miss.
mailbox_idle_check_interval = 2 secs
namespace inbox {
  inbox = yes
  separator = ${separator}
  prefix = ${prefix}
${folders.join('\n')}
}
${options.allMail ? allMailNamespace(folder, separator) : ''}
# How mail comes in from outside.
protocol lda {
  postmaster_address = postmaster@example.org
  # Its own may be a bare name, by which servers take no mail.
  hostname = mail.example.org
  submission_host = ${place.forwardTo}
}
protocol imap {
  imap_capability = ${capabilities(options)}
}

service anvil {
  chroot =
  # No waiting time after wrong passwords.
  unix_listener anvil-auth-penalty {
    mode = 0
  }
}
service stats {
  chroot =
}
service imap-login {
  chroot =
  # One process for all logins: a new one for each would cost 30 ms.
  ${oneForAll}
  inet_listener imap {
    port = ${imapPort}
  }
  inet_listener imaps {
    port = ${tls ? imapTlsPort : 0}
  }
}
service managesieve-login {
  chroot =
  ${oneForAll}
  inet_listener sieve {
    port = ${sievePort}
  }
}
${options.settings ?? ''}
`;
}

/** What versions before 2.4 want to be told in their own way. */
function oldSettings({ folder }: Place, options: ImapOptions): string {
  const { hasFolderRights: rights, allMail } = options;
  return `
protocols = imap sieve
ssl_cert = <${folder}/certificate.pem
ssl_key = <${folder}/key.pem
disable_plaintext_auth = no
passdb {
  driver = passwd-file
  args = username_format=%Lu ${folder}/users
}
userdb {
  driver = static
  args = home=${folder}/mail/%Lu
}
mail_location = maildir:~/${options.layout === 'maildir++' ? '' : ':LAYOUT=fs'}
mail_plugins = quota ${allMail ? 'virtual' : ''} ${rights ? 'acl' : ''}
protocol lda {
  mail_plugins = $mail_plugins sieve
}
protocol imap {
  mail_plugins = $mail_plugins imap_quota ${rights ? 'imap_acl' : ''}
}
plugin {
  quota = count:User quota
  quota_vsizes = yes
  ${options.quota ? `quota_rule = *:storage=${options.quota}` : ''}
  # Beside the mail: in its folder, the scripts would be one of its folders.
  sieve = file:${folder}/sieve/%Lu;active=${folder}/sieve/%Lu.active
  ${rights ? 'acl = vfile' : ''}
}`;
}

/** The same for later ones. They ask first for which version it is written. */
function newSettings({ folder }: Place, options: ImapOptions): string {
  const { hasFolderRights: rights, allMail } = options;
  return `dovecot_config_version = 2.4.0
dovecot_storage_version = 2.4.0
protocols {
  imap = yes
  sieve = yes
}
ssl_server_cert_file = ${folder}/certificate.pem
ssl_server_key_file = ${folder}/key.pem
auth_allow_cleartext = yes
auth_username_format = %{user | lower}
passdb passwd-file {
  passwd_file_path = ${folder}/users
}
userdb static {
  fields {
    home = ${folder}/mail/%{user | lower}
  }
}
mail_driver = maildir
mail_path = ~/
mailbox_list_layout = ${options.layout ?? 'fs'}
mail_plugins {
  quota = yes
  ${allMail ? 'virtual = yes' : ''}
  ${rights ? 'acl = yes' : ''}
}
protocol lda {
  mail_plugins {
    sieve = yes
  }
}
protocol imap {
  mail_plugins {
    imap_quota = yes
    ${rights ? 'imap_acl = yes' : ''}
  }
}
quota "User quota" {
  driver = count
}
${options.quota ? `quota_storage_size = ${options.quota}` : ''}
# Beside the mail: in its folder, the scripts would be one of its folders.
sieve_script personal {
  path = ${folder}/sieve/%{user | lower}
  active_path = ${folder}/sieve/%{user | lower}.active
}
${rights ? 'acl_driver = vfile' : ''}`;
}
