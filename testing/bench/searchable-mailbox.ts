import type { Page } from 'playwright-core';
import { makeClientBed } from '../client-bed';
import { fillInbox } from '../mailbox/filled-inbox';
import { fillSearchRows } from '../mailbox/searchable-texts';

export const CONVERSATIONS = 100_000;

/** Measures in the main window over a large mailbox, once the window has come to rest after its start. */
export async function measureInSearchableMailbox(
  settings: object,
  measure: (page: Page) => Promise<void>,
): Promise<void> {
  const bed = await makeClientBed(settings);
  fillInbox(bed.configDir, CONVERSATIONS);
  fillSearchRows(bed.configDir, CONVERSATIONS);
  const client = await bed.start();
  try {
    const page = await client.window('default');
    await page.locator('.thread-list .list-item').first().waitFor();
    await page.waitForTimeout(5000);
    await measure(page);
  } finally {
    await bed.remove();
  }
}
