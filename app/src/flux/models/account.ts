import type {} from '../../global/app-env';
import { hub } from '../../global/hub';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import type { Category } from './category';
import { Contact } from './contact';
import type { LoginRest } from './login-rest';
import { ModelWithMetadata } from './model-with-metadata';
import type { ModelJSON } from './utils/model-json';

export type ConnectionSecurity = 'SSL / TLS' | 'STARTTLS' | 'none';

/** How the account's servers are reached. The secrets are only there on the way to the sync engine. */
export interface AccountSettings {
  imap_host?: string;
  imap_port?: number;
  imap_username?: string;
  imap_password?: string;
  imap_security?: ConnectionSecurity;
  imap_allow_insecure_ssl?: boolean;
  smtp_host?: string;
  smtp_port?: number;
  smtp_username?: string;
  smtp_password?: string;
  smtp_security?: ConnectionSecurity;
  smtp_allow_insecure_ssl?: boolean;
  refresh_token?: string;
  container_folder?: string;
  [setting: string]: unknown;
}

/** Addresses that every new message gets. */
export interface AutomaticAddresses {
  readonly type: 'cc' | 'bcc';
  /** Separated by commas. */
  readonly value: string;
}

/** How the account's sync engine ended. */
export interface SyncError {
  readonly code?: number | null;
  readonly error?: unknown;
  readonly signal?: string | null;
  /** It could not sign in because it had nothing to sign in with. */
  readonly hadNoPassword?: boolean;
  /** When the same password is tried again. */
  readonly rest?: LoginRest;
}

const attributes = {
  ...ModelWithMetadata.attributes,
  name: Attributes.String({ modelKey: 'name' }),
  provider: Attributes.String({ modelKey: 'provider' }),
  emailAddress: Attributes.String({ modelKey: 'emailAddress', queryable: true }),
  settings: Attributes.Obj<AccountSettings>({ modelKey: 'settings' }),
  label: Attributes.String({ modelKey: 'label' }),
  autoaddress: Attributes.Obj<AutomaticAddresses>({ modelKey: 'autoaddress' }),
  /** Further senders, each written "Name <address>". */
  aliases: Attributes.Obj<string[]>({ modelKey: 'aliases' }),
  defaultAlias: Attributes.Obj<string | null | undefined>({ modelKey: 'defaultAlias' }),
  syncState: Attributes.String({ modelKey: 'syncState' }),
  syncError: Attributes.Obj<SyncError | null | undefined>({ modelKey: 'syncError' }),
  authedAt: Attributes.DateTime({ modelKey: 'authedAt' }),
  color: Attributes.String({ modelKey: 'color' }),
};

const PROVIDER_NAMES = new Map([
  ['eas', 'Exchange'],
  ['gmail', 'Gmail'],
  ['yahoo', 'Yahoo'],
  ['imap', 'IMAP'],
  ['yandex', 'Yandex'],
  ['office365', 'Office 365'],
  ['outlook', 'Outlook'],
]);

export interface Account extends MembersOf<typeof attributes> {}

/** A mail account of the user: who they are in it, how it is reached and how it fares. */
export class Account extends ModelWithMetadata {
  static override attributes = attributes;

  static readonly SYNC_STATE_OK = 'ok';
  static readonly SYNC_STATE_AUTH_FAILED = 'invalid';
  static readonly SYNC_STATE_ERROR = 'sync_error';

  constructor(data?: object) {
    super(data);
    this.aliases ||= [];
    this.label ||= this.emailAddress;
    this.syncState ||= Account.SYNC_STATE_OK;
    this.autoaddress ||= { type: 'bcc', value: '' };
    this.authedAt ||= new Date(0);
    this.color ||= '';
  }

  override fromJSON(json: object): this {
    super.fromJSON(json);
    this.label ||= this.emailAddress;
    return this;
  }

  /** Copies the settings: secrets are taken out of a clone and must stay in the original. */
  override toJSON(): ModelJSON {
    return { ...super.toJSON(), settings: { ...this.settings } };
  }

  /** The user as a sender from this account. */
  me(): Contact {
    return this.contact('me', this.name, this.emailAddress);
  }

  meUsingAlias(alias: string | null | undefined): Contact {
    if (!alias) return this.me();
    const contact = Contact.fromString(alias, { accountId: this.id });
    if (contact.email) return contact;
    return this.contact(this.emailAddress, contact.name || this.name, this.emailAddress);
  }

  defaultMe(): Contact {
    return this.meUsingAlias(this.defaultAlias);
  }

  usesLabels(): boolean {
    return this.provider === 'gmail';
  }

  displayProvider(): string {
    return PROVIDER_NAMES.get(this.provider) ?? this.provider;
  }

  /** The category to archive into; none when the account cannot archive. */
  canArchiveThreads(): Category | null {
    return hub().CategoryStore.getArchiveCategory(this);
  }

  canTrashThreads(): Category | null {
    return hub().CategoryStore.getTrashCategory(this);
  }

  /** Where removing a thread moves it to. */
  preferredRemovalDestination(): Category | null {
    const archive = this.canArchiveThreads();
    const prefersTrash = AppEnv.config.get('core.reading.backspaceDelete');
    return archive && !prefersTrash ? archive : this.canTrashThreads();
  }

  hasSyncStateError(): boolean {
    return this.syncState !== Account.SYNC_STATE_OK;
  }

  private contact(idSuffix: string, name: string, email: string): Contact {
    return new Contact({ id: `local-${this.id}-${idSuffix}`, accountId: this.id, name, email });
  }
}
