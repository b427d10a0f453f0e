import { DataFolder } from './data-folder';
import { FileTokens } from './files/file-tokens';
import { PublishedRuleNotes } from './filters/published-rules';
import { RulesToEnd } from './filters/rules-to-end';
import { MailRuleLists } from './following/mail-rule-lists';
import { SettingKeys } from './following/setting-keys';
import { DevicePasswords } from './gateway/device-passwords';
import { MailGateway } from './gateway/mail-gateway';
import { Engines } from './mail/engines';
import { Mailboxes } from './mailboxes/mailboxes';
import { Claims } from './moments/claims';
import { SharedValues } from './moments/shared-values';
import { Newsletter } from './newsletter/newsletter';
import { People } from './people/people';
import { SecondFactors } from './people/second-factors';
import { Sessions } from './people/sessions';
import { PortalVisits } from './portal/portal-visits';
import { PushMessages } from './push/push-messages';
import { PushSubscriptions } from './push/push-subscriptions';
import { ScheduledSending } from './schedules/scheduled-sending';
import { Schedules } from './schedules/schedules';
import { SecretBox } from './secrets';
import { ServiceDatabase } from './service-database';
import type { ServiceSettings } from './settings';
import { SignInCodes } from './sign-in/sign-in-codes';
import { ToldMetadataStore } from './tracking/told-metadata';
import { Tracking } from './tracking/tracking';

/** What the parts of the service share. Commands use it too, beside the one that runs. */
export class Service {
  readonly folder: DataFolder;
  readonly database: ServiceDatabase;
  readonly people: People;
  readonly secondFactors: SecondFactors;
  readonly sessions: Sessions;
  readonly portal: PortalVisits;
  readonly codes: SignInCodes;
  readonly fileTokens: FileTokens;
  readonly mailboxes: Mailboxes;
  readonly settingKeys: SettingKeys;
  readonly mailRules: MailRuleLists;
  readonly devicePasswords: DevicePasswords;
  readonly gateway: MailGateway;
  readonly publishedRules: PublishedRuleNotes;
  readonly rulesToEnd: RulesToEnd;
  readonly told: ToldMetadataStore;
  readonly tracking: Tracking;
  readonly sharedValues: SharedValues;
  readonly claims: Claims;
  readonly newsletter: Newsletter;
  readonly pushSubscriptions: PushSubscriptions;
  readonly push: PushMessages;
  readonly schedules: Schedules;
  readonly sending: ScheduledSending;
  readonly engines: Engines;
  /** No engine begins any more. */
  isEnding = false;

  constructor(readonly settings: ServiceSettings) {
    this.folder = new DataFolder(settings.dataFolder);
    this.database = ServiceDatabase.open(this.folder);
    this.people = new People(this.database);
    const secrets = new SecretBox(this.folder.passwordKey(!this.people.areThere));
    this.secondFactors = new SecondFactors(this.database, secrets);
    this.sessions = new Sessions(this.database);
    this.portal = new PortalVisits(this.database, settings.site);
    this.devicePasswords = new DevicePasswords(this.database);
    this.codes = new SignInCodes(this.database, this.sessions, this.devicePasswords);
    this.fileTokens = new FileTokens(this.database);
    this.mailboxes = new Mailboxes(this.database, secrets);
    if (!this.mailboxes.areReadable) throw this.folder.lostKey();
    this.settingKeys = new SettingKeys(this.database);
    this.mailRules = new MailRuleLists(this.database);
    this.gateway = new MailGateway(this);
    this.publishedRules = new PublishedRuleNotes(this.database);
    this.rulesToEnd = new RulesToEnd(this);
    this.told = new ToldMetadataStore(this.database);
    this.tracking = new Tracking(this);
    this.sharedValues = new SharedValues(this);
    this.claims = new Claims(this.database);
    this.newsletter = new Newsletter(this.database);
    this.pushSubscriptions = new PushSubscriptions(this.database);
    this.push = new PushMessages(this);
    this.schedules = new Schedules(this.database);
    this.sending = new ScheduledSending(this);
    this.engines = new Engines(this);
  }
}
