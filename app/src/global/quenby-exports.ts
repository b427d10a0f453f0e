/**
 * What feature packages import as `quenby-exports`: every shared class, store and helper by name.
 * This file tells the types; in a window each name loads its module when it is first read.
 */
export { imapUtf7 } from '../utils/imap-utf7';
export { Attributes } from '../flux/attributes/attributes';
export { AndCompositeMatcher, Matcher, OrCompositeMatcher } from '../flux/attributes/matcher';
export { Model } from '../flux/models/model';
export * as Utils from '../flux/models/utils';
export { DatabaseObjectRegistry } from '../registries/database-object-registry';
export { Actions } from '../flux/actions';
export { MutableQuerySubscription } from '../flux/models/mutable-query-subscription';
export { QueryResultSet } from '../flux/models/query-result-set';
export { QuerySubscription } from '../flux/models/query-subscription';
export { DatabaseStore } from '../flux/stores/database-store';
export { RecentlyReadStore } from '../flux/stores/recently-read-store';
export { MutableQueryResultSet } from '../flux/models/mutable-query-result-set';
export { QuerySubscriptionPool } from '../flux/stores/query-subscription-pool';
export { getAvailableLanguages, getCurrentLocale, isRTL, localized } from '../intl';
export { localizedReactFragment } from '../localized-react-fragment';
export * as Platform from '../platform';
export { KeyManager } from '../key-manager';
export { RegExpUtils } from '../regexp-utils';
export { DOMUtils } from '../dom-utils';
export { CanvasUtils } from '../canvas-utils';
export { VirtualDOMUtils } from '../virtual-dom-utils';
export * as DateUtils from '../date-utils';
export * as CalendarUtils from '../calendar-utils';
export { AccountStore } from '../flux/stores/account-store';
export { CategoryStore } from '../flux/stores/category-store';
export { MessageUtils } from '../flux/models/message-utils';
export { File } from '../flux/models/file';
export { Event } from '../flux/models/event';
export { Todo } from '../flux/models/todo';
export { Label } from '../flux/models/label';
export { Folder } from '../flux/models/folder';
export { Thread } from '../flux/models/thread';
export { Account } from '../flux/models/account';
export { Message } from '../flux/models/message';
export { Contact } from '../flux/models/contact';
export { ContactBook } from '../flux/models/contact-book';
export { ContactGroup } from '../flux/models/contact-group';
export { Category } from '../flux/models/category';
export { Calendar } from '../flux/models/calendar';
export { ProviderSyncbackRequest } from '../flux/models/provider-syncback-request';
