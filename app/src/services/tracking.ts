/** What the hub offers as `Tracking`: whether senders may learn who reads their mail, and how. */
export * from './tracking/tracked-copy';
export * from './tracking/tracking-addresses';
export * from './tracking/tracking-event';
export * from './tracking/tracking-settings';
