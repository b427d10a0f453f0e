import type { Category, Thread } from 'quenby-exports';

/** What the time is kept under, on the conversation itself. */
export const PLUGIN_ID = 'thread-snooze';

export function wakeUpTime(thread: Thread): Date | null {
  return thread.metadataForPluginId(PLUGIN_ID)?.['expiration'] ?? null;
}

export const isForSnoozed = ({ role }: Category) => role === 'snoozed';

export function isInInbox({ categories }: Thread): boolean {
  return categories.some(({ role }) => role === 'inbox');
}

/** The person may have taken it out early; its time stands until it passes. */
export function isSnoozed({ categories }: Thread): boolean {
  return categories.some(isForSnoozed);
}
