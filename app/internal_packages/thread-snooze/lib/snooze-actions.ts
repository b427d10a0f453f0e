import { announcement, type Thread } from 'quenby-exports';

/**
 * Takes conversations out of the inbox for a while. The time is ISO 8601 text in UTC; the label says
 * which choice it was.
 */
export const snoozeThreads =
  announcement<[threads: readonly Thread[], until: string, label: string]>();
