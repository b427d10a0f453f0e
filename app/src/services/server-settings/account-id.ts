import type { AccountSettings } from '../../flux/models/account';
import { contentKey } from '../content-key';

/** The same for the same mailbox on the same servers: its mail on this computer stays with it. */
export async function idForAccount(
  emailAddress: string,
  { imap_username, imap_host, smtp_username, smtp_host }: AccountSettings,
): Promise<string> {
  const servers = JSON.stringify({ imap_username, imap_host, smtp_username, smtp_host });
  return (await contentKey(emailAddress + servers)).slice(0, 8);
}
