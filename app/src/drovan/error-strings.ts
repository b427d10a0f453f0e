import { SUPPORT_ADDRESS } from '../config/service-addresses';
import { localized } from '../intl';

/** What the sync engine's error keys mean, in English. */
export const ERROR_TEXTS = {
  ErrorConnection: 'Connection Error - Unable to connect to the server / port you provided.',
  ErrorInvalidAccount:
    'This account is invalid or Quenby could not find the Inbox or All Mail folder. %@',
  ErrorTLSNotAvailable: 'TLS Not Available',
  ErrorParse: 'Parsing Error',
  ErrorCertificate: 'Certificate Error',
  ErrorAuthentication: 'Authentication Error - Check your username and password.',
  ErrorGmailIMAPNotEnabled: 'Gmail IMAP is not enabled. Visit Gmail settings to turn it on.',
  ErrorGmailExceededBandwidthLimit: 'Gmail bandwidth exceeded. Please try again later.',
  ErrorGmailTooManySimultaneousConnections:
    'There are too many active connections to your Gmail account. Please try again later.',
  ErrorMobileMeMoved: 'MobileMe has moved.',
  ErrorYahooUnavailable: 'Yahoo is unavailable.',
  ErrorNonExistantFolder: 'Sorry, this folder does not exist.',
  ErrorStartTLSNotAvailable: 'StartTLS is not available.',
  ErrorGmailApplicationSpecificPasswordRequired:
    'A Gmail application-specific password is required.',
  ErrorOutlookLoginViaWebBrowser: 'The Outlook server said you must sign in via a web browser.',
  ErrorNeedsConnectToWebmail: 'The server said you must sign in via your webmail.',
  ErrorNoValidServerFound: 'No valid server found.',
  ErrorAuthenticationRequired: 'Authentication required.',
  ErrorSendMessageNotAllowed: 'Sending is not enabled for this account.',
  ErrorSendMessageIllegalAttachment:
    'The message contains an illegal attachment that is not allowed by the server.',
  ErrorYahooSendMessageSpamSuspected:
    "The message has been blocked by Yahoo's outbound spam filter.",
  ErrorYahooSendMessageDailyLimitExceeded:
    'The message has been blocked by Yahoo - you have exceeded your daily sending limit.',
  ErrorNoSender: 'The message has been blocked because no sender is configured.',
  ErrorInvalidRelaySMTP: 'The SMTP server would not relay a message. You may need to authenticate.',
  ErrorNoImplementedAuthMethods:
    'Sorry, your SMTP server does not support basic username / password authentication.',
  ErrorSentElsewhere:
    'It has already been sent from another device. This draft keeps what you have written here.',
  ErrorDraftGone: 'Its draft was deleted or replaced on another device.',
  ErrorIdentityMissingFields: 'Your Quenby account settings are incomplete. %@',
};

/** The same for the person. Translated at each use: this can be loaded before the language is known. */
export const LocalizedErrorStrings: Readonly<Record<string, string>> = Object.defineProperties(
  {},
  Object.fromEntries(
    Object.entries(ERROR_TEXTS).map(([key, text]) => [
      key,
      { enumerable: true, get: () => localized(text, SUPPORT_ADDRESS ?? '').trim() },
    ]),
  ),
);

/** The engine says what went wrong by one of these keys, or in the server's own words. Several have a line each. */
export function textOfReason(reason: string): string {
  const textOf = (line: string) =>
    (Object.hasOwn(LocalizedErrorStrings, line) && LocalizedErrorStrings[line]) || line;
  return reason.split('\n').map(textOf).join('\n');
}
