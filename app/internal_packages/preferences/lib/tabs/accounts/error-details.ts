import { DOMUtils, Platform, localized, type Account } from 'quenby-exports';

const { filesBridge, windowBridge } = Platform;

/** Shows what the account's sync engine has said last, in a window of its own. */
export async function showErrorDetails(account: Account): Promise<void> {
  const report = await reportOn(account);
  let path: string;
  try {
    path = `${await filesBridge.temporaryFolder()}/error-details-${account.id}-${Date.now()}.html`;
    await filesBridge.write(path, pageWith(report));
  } catch (error) {
    const { message } = error as Error;
    await AppEnv.showErrorDialog(localized('Could not retrieve sync logs. %@', message));
    return;
  }
  windowBridge.openFileViewer(path, `Account ${account.id} - Recent Logs`);
}

/** In English, for whoever is asked for help. */
async function reportOn({ id, syncState, provider, settings }: Account): Promise<string> {
  return [
    `Quenby Version: ${AppEnv.getVersion()}`,
    `Platform: ${Platform.getPlatform()}`,
    `Account State: ${syncState}`,
    `Account Provider: ${provider}`,
    `IMAP Server: ${settings.imap_host}`,
    `SMTP Server: ${settings.smtp_host}`,
    '-'.repeat(44),
    await AppEnv.drovanBridge.tailClientLog(id),
  ].join('\n');
}

function pageWith(text: string): string {
  const style = 'white-space: pre-wrap; font-family: monospace';
  return `<!doctype html><meta charset="utf-8"><div style="${style}">${DOMUtils.escapeHTMLCharacters(text)}</div>`;
}
