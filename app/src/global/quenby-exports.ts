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
