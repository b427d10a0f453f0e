import type {} from '../../global/app-env';
import { hub } from '../../global/hub';
import { getCurrentLocale, localized } from '../../intl';
import { folderName } from '../../utils/folder-name';
import type { MembersOf } from '../attributes/attribute';
import { Attributes } from '../attributes/attributes';
import { Model } from './model';

/** How far the sync engine has read a folder. */
export interface CategoryStatus {
  readonly uidnext?: number;
  readonly busy?: boolean;
  readonly syncedMinUID?: number;
  readonly bodiesPresent?: number;
  readonly bodiesWanted?: number;
}

const attributes = {
  ...Model.attributes,
  role: Attributes.String({ modelKey: 'role', queryable: true }),
  path: Attributes.String({ modelKey: 'path', queryable: true }),
  localStatus: Attributes.Obj<CategoryStatus | null | undefined>({ modelKey: 'localStatus' }),
};

const STANDARD_ROLES = [
  'inbox',
  'important',
  'snoozed',
  'sent',
  'drafts',
  'all',
  'spam',
  'archive',
  'trash',
] as const;

type StandardRole = (typeof STANDARD_ROLES)[number];

/** What servers and other programs call these folders, in small letters. */
const USUAL_NAMES: Readonly<Partial<Record<string, readonly string[]>>> = {
  inbox: ['inbox'],
  important: ['important'],
  snoozed: ['snoozed'],
  sent: ['sent', 'sent mail', 'sent items', 'sent messages'],
  drafts: ['drafts', 'draft'],
  all: ['all mail'],
  spam: ['spam', 'junk', 'junk mail', 'junk e-mail', 'junk email', 'bulk mail'],
  archive: ['archive', 'archives'],
  trash: ['trash', 'bin', 'deleted', 'deleted items', 'deleted messages'],
};

/** Turns the sum of a name's characters into a hue that differs well between similar names. */
const HUE_STEP = 396 / 512;

export interface Category extends MembersOf<typeof attributes> {}

/** A mail container on the server: a folder, or a label. */
export class Category extends Model {
  static override attributes = attributes;

  static readonly Types = {
    Standard: 'standard',
    Locked: 'locked',
    User: 'user',
    Hidden: 'hidden',
  } as const;

  /** In the order in which they are shown. */
  static readonly StandardRoles: readonly string[] = STANDARD_ROLES;

  static readonly LockedRoles: ReadonlySet<string> = new Set(['sent', 'drafts']);

  static readonly HiddenRoles: ReadonlySet<string> = new Set([
    'sent',
    'drafts',
    'all',
    'archive',
    'starred',
    'important',
    'snoozed',
    '[Pellamy]',
  ]);

  /** Read at each use: this class can be loaded before the interface's language is known. */
  static get LocalizedStringForRole(): Readonly<Record<StandardRole, string>> {
    return {
      inbox: localized('Inbox'),
      important: localized('Important'),
      snoozed: localized('Snoozed'),
      sent: localized('Sent Mail'),
      drafts: localized('Drafts'),
      all: localized('All Mail'),
      spam: localized('Spam'),
      archive: localized('Archive [folder]'),
      trash: localized('Trash [folder]'),
    };
  }

  /** The role that all of them have; null when they differ or there are none. */
  static categoriesSharedRole(categories: readonly Category[] | null | undefined): string | null {
    if (!categories?.length) return null;
    const { role } = categories[0]!;
    return categories.every(category => category.role === role) ? role : null;
  }

  get name(): string {
    return this.role;
  }

  get displayName(): string {
    return folderName(this.path ?? '');
  }

  /**
   * The name that people read. Servers call the standard folders by English names, which look untranslated in
   * any other language; a name that somebody has chosen stays.
   */
  get shownName(): string {
    const { displayName } = this;
    const isEnglish = (getCurrentLocale() ?? 'en').startsWith('en');
    if (isEnglish || !USUAL_NAMES[this.role]?.includes(displayName.toLowerCase()))
      return displayName;
    const name = Category.LocalizedStringForRole[this.role as StandardRole];
    const isTaken = hub()
      .CategoryStore.categories(this.accountId)
      .some(other => other.displayName.toLowerCase() === name.toLowerCase());
    return isTaken ? displayName : name;
  }

  displayType(): string {
    throw new Error('Base class');
  }

  /** The hue of the label's colour, in degrees; may lie beyond the full circle. */
  hue(): number {
    let sum = 0;
    for (const unit of this.displayName.split('')) sum += unit.charCodeAt(0);
    return sum * HUE_STEP;
  }

  isStandardCategory(forceShowImportant?: boolean): boolean {
    const showsImportant =
      forceShowImportant ?? AppEnv.config.get('core.workspace.showImportant') ?? true;
    return (
      Category.StandardRoles.includes(this.role) && (showsImportant || this.role !== 'important')
    );
  }

  isLockedCategory(): boolean {
    return Category.LockedRoles.has(this.role) || Category.LockedRoles.has(this.path);
  }

  isHiddenCategory(): boolean {
    return Category.HiddenRoles.has(this.role) || Category.HiddenRoles.has(this.path);
  }

  isUserCategory(): boolean {
    return !this.isStandardCategory() && !this.isHiddenCategory();
  }

  isArchive(): boolean {
    return this.role === 'all' || this.role === 'archive';
  }
}
