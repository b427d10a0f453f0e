import { IncompleteAccount } from './account';

/**
 * Turns what went wrong with a mail server into what the client understands: a key of its table of
 * texts, or else a plain sentence with the server's own words. Account setup decides by these what
 * to try next, so each key must be true.
 */

export type Service = 'imap' | 'smtp';

/** A failure whose key is already known. */
export class KeyedError extends Error {
  constructor(
    readonly key: string,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** What the two mail libraries put on their errors, as far as it tells causes apart. */
interface ServerError extends Error {
  readonly code?: string;
  readonly originalCode?: string;
  readonly tlsFailed?: boolean;
  readonly authenticationFailed?: boolean;
  readonly response?: string;
  readonly responseText?: string;
  readonly responseCode?: number;
  readonly serverResponseCode?: string;
  readonly command?: string;
}

/** Gmail, to whoever has asked for much in a short time. By its code the mailbox would be full. */
export const TOO_MUCH_ASKED = /exceeded.*bandwidth|bandwidth limit/i;

/** Servers that say in words what they want of the person. The first match counts. */
const SERVER_SENTENCES: readonly (readonly [RegExp, string])[] = [
  [/application-specific password/i, 'ErrorGmailApplicationSpecificPasswordRequired'],
  [/not enabled for imap|imap (access )?is (disabled|not enabled)/i, 'ErrorGmailIMAPNotEnabled'],
  [TOO_MUCH_ASKED, 'ErrorGmailExceededBandwidthLimit'],
  [/too many simultaneous connections/i, 'ErrorGmailTooManySimultaneousConnections'],
  [/account is blocked.*sign in.*web|sign in.*outlook/i, 'ErrorOutlookLoginViaWebBrowser'],
  [
    /(log|sign) ?in via (your )?(web|browser)|web login required|webmail/i,
    'ErrorNeedsConnectToWebmail',
  ],
  [/yahoo.*unavailable|unavailable.*yahoo/i, 'ErrorYahooUnavailable'],
  [/spam.*yahoo|yahoo.*spam|suspicious.*yahoo/i, 'ErrorYahooSendMessageSpamSuspected'],
  [
    /daily (sending )?(limit|quota).*exceeded|exceeded.*daily/i,
    'ErrorYahooSendMessageDailyLimitExceeded',
  ],
];

const CERTIFICATE_CODES = new Set([
  'CERT_HAS_EXPIRED',
  'CERT_NOT_YET_VALID',
  'CERT_REVOKED',
  'CERT_UNTRUSTED',
  'CERT_REJECTED',
  'CERT_SIGNATURE_FAILURE',
  'DEPTH_ZERO_SELF_SIGNED_CERT',
  'ERR_TLS_CERT_ALTNAME_INVALID',
  'HOSTNAME_MISMATCH',
  'INVALID_CA',
  'SELF_SIGNED_CERT_IN_CHAIN',
  'UNABLE_TO_GET_ISSUER_CERT',
  'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
]);

export function errorKeyOf(error: unknown, service: Service): string {
  if (error instanceof KeyedError) return error.key;
  if (error instanceof IncompleteAccount) return 'ErrorIdentityMissingFields';
  if (!(error instanceof Error)) return String(error);
  const failure = error as ServerError;
  return (
    keyOfTransport(failure) ??
    keyOfSentence(failure) ??
    (service === 'imap' ? keyOfImapAnswer(failure) : keyOfSmtpAnswer(failure)) ??
    (serverWords(failure) || failure.message)
  );
}

/** True only when the server has really refused the name and password, not merely the moment. */
export function refusesCredentials(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { authenticationFailed, serverResponseCode } = error as ServerError;
  if (!authenticationFailed) return false;
  if (['UNAVAILABLE', 'INUSE', 'LIMIT', 'SERVERBUG'].includes(serverResponseCode ?? ''))
    return false;
  return !/too many|try again|temporar|unavailable|timed? ?out|internal error|generic failure|limit/i.test(
    serverWords(error),
  );
}

/**
 * What the hosted service answers to a computer whose own password is right, when the mail server refuses that of
 * the mailbox. Only the words tell: by its code the answer stays one about a bad moment, or computers would ask
 * the person for another password of their own.
 */
export const REFUSED_BEHIND_SERVICE = 'The mail server refuses the password of this mailbox';

/** The same when that server does not answer. */
export const AWAY_BEHIND_SERVICE = 'The mail server cannot be reached';

/** The same when that server is there, but nobody knows whether it is the right one. */
export const UNPROVEN_BEHIND_SERVICE = `${AWAY_BEHIND_SERVICE}: its certificate is not trusted`;

export function isAwayBehindService(error: unknown): boolean {
  return error instanceof Error && serverWords(error).includes(AWAY_BEHIND_SERVICE);
}

export function isRefusedBehindService(error: unknown): boolean {
  return error instanceof Error && serverWords(error).includes(REFUSED_BEHIND_SERVICE);
}

/** Whether the certificate is the reason, also when the server stands behind the hosted service. */
export function refusesCertificate(error: unknown): boolean {
  if (errorKeyOf(error, 'imap') === 'ErrorCertificate') return true;
  return error instanceof Error && serverWords(error).includes(UNPROVEN_BEHIND_SERVICE);
}

/** The server's own words, when it had any. */
export function serverWords(error: Error): string {
  const { response, responseText } = error as ServerError;
  const words = responseText || (typeof response === 'string' ? response : '');
  return words.replace(/\s+/g, ' ').trim();
}

function keyOfTransport(error: ServerError): string | null {
  const codes = [error.code, error.originalCode].filter(code => code !== undefined);
  if (codes.some(code => CERTIFICATE_CODES.has(code))) return 'ErrorCertificate';
  if (error.code === 'ETLS' && error.command === 'STARTTLS') return 'ErrorStartTLSNotAvailable';
  if (/does not support (required )?STARTTLS|STARTTLS is not possible/i.test(error.message)) {
    return 'ErrorStartTLSNotAvailable';
  }
  // A TLS greeting answered in plain text: the port speaks, but not TLS.
  if (codes.some(code => /^(ERR_SSL_|EPROTO$|ETLS$)/.test(code)) || error.tlsFailed) {
    return 'ErrorTLSNotAvailable';
  }
  if (codes.some(code => /^(ParserError|InvalidResponse|EPROTOCOL)/.test(code)))
    return 'ErrorParse';
  if (
    codes.some(code =>
      /^(ECONN|ENOTFOUND|EAI_|EDNS|EHOST|ENET|ETIME|ESOCKET|EPIPE|CONNECT_TIMEOUT|GREETING_TIMEOUT|UPGRADE_TIMEOUT|NoConnection|EConnectionClosed|ClosedAfterConnect)/.test(
        code,
      ),
    )
  ) {
    return 'ErrorConnection';
  }
  return null;
}

function keyOfSentence(error: ServerError): string | null {
  const words = serverWords(error);
  return SERVER_SENTENCES.find(([pattern]) => pattern.test(words))?.[1] ?? null;
}

function keyOfImapAnswer(error: ServerError): string | null {
  if (/no matching authentication method|login is disabled/i.test(error.message)) {
    return 'ErrorNoImplementedAuthMethods';
  }
  return refusesCredentials(error) ? 'ErrorAuthentication' : null;
}

function keyOfSmtpAnswer(error: ServerError): string | null {
  const words = serverWords(error);
  if (error.code === 'EAUTH') {
    if (/unknown authentication method/i.test(error.message) || error.responseCode === 504) {
      return 'ErrorNoImplementedAuthMethods';
    }
    return error.responseCode && error.responseCode < 500 ? null : 'ErrorAuthentication';
  }
  if (error.responseCode === 530) return 'ErrorAuthenticationRequired';
  if (/relay/i.test(words)) return 'ErrorInvalidRelaySMTP';
  if (error.responseCode === 552 && /content|attachment|illegal|virus/i.test(words)) {
    return 'ErrorSendMessageIllegalAttachment';
  }
  return null;
}
