import { localized, type Account, type MailProtocol } from 'quenby-exports';
import { usesBridge } from './proton-bridge';

const MICROSOFT = /(^|\.)(outlook|office365)\.com$/i;
/** Firms also have it only filter their mail, and keep it elsewhere. */
const MICROSOFT_FOR_FIRMS = /\.mail\.protection\.outlook\.com\.?$/;
const ICLOUD = /\.mail\.me\.com$/i;
const ICLOUD_ADDRESS = /@(icloud|me|mac)\.com$/i;

/** An account that could not be connected. */
export interface FailedAccount extends Pick<Account, 'emailAddress' | 'settings'> {
  /** The hosts that take the mail of its domain. */
  readonly mailHosts: readonly string[];
}

/** What the provider wants beside the right password, when it is known for that. */
export function wishAfterRefusal(account: FailedAccount, protocol: MailProtocol): string | null {
  const { emailAddress, settings } = account;
  const host = settings[`${protocol}_host`] ?? '';
  if (MICROSOFT.test(host)) {
    return localized(
      'This provider only lets in mail apps with its own sign-in page, which Quenby does not have. An app password does not help.',
    );
  }
  const hasOwnDomain = !ICLOUD_ADDRESS.test(emailAddress);
  if (ICLOUD.test(host) && hasOwnDomain && settings[`${protocol}_username`] === emailAddress) {
    return localized(
      'Could not sign in. For an address at your own domain, iCloud needs the username of your Apple account, and an app password.',
    );
  }
  return wishForBridge(account);
}

/** Why there may be no server that answers. */
export function wishWithoutServer(account: FailedAccount): string | null {
  if (account.mailHosts.some(host => MICROSOFT_FOR_FIRMS.test(host))) {
    return localized(
      'If your mailbox is at Microsoft 365, Quenby cannot connect to it: only mail apps with Microsoft’s own sign-in page are let in there.',
    );
  }
  return wishForBridge(account);
}

function wishForBridge(account: FailedAccount): string | null {
  if (!usesBridge(account, account.mailHosts)) return null;
  return localized(
    'For Proton, its app “Proton Mail Bridge” has to run on this computer. Use the password that it shows.',
  );
}
