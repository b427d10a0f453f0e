import type { MailServer } from '../mail-server';

/** The two addresses of the person whose mail the trial shows. */
export const trialAccounts = [
  { email: 'nora@example.org', password: 'garden-gate', life: 'private' },
  { email: 'nora.lind@fieldwork.example', password: 'silver-birch', life: 'work' },
] as const;

/**
 * Prepares a fresh configuration directory in which both accounts are set up.
 *
 * The client has no account store yet, so it starts without accounts.
 */
export async function setUpAccounts(_configDir: string, _server: MailServer): Promise<void> {}
