import { sendFile, storeFile } from './files/file-requests';
import { issueFileToken } from './files/file-tokens';
import { sendMessageSource } from './files/message-source';
import { publishFilters, removeFilters, tellFilters } from './filters/filter-requests';
import { addFirstPerson, showFirstForm } from './first-person/first-person';
import { replaceMailRules, tellMailRules } from './following/mail-rule-lists';
import { changeSettings, tellNoOldSettings, tellSettings } from './following/setting-keys';
import { issueDevicePassword } from './gateway/device-passwords';
import { checkGrammar } from './grammar/check-grammar';
import { forAnybody, forMailbox, forPerson, type Route } from './http/route';
import { sendSnapshot } from './mail/snapshot-request';
import { streamLines, tellHead } from './mail/stream-request';
import { acceptMessage } from './mail/task-requests';
import {
  addOffered,
  changeAlwaysOn,
  listAccounts,
  listOffered,
} from './mailboxes/account-requests';
import { claimDeeds } from './moments/claim-requests';
import { answerNewsletter } from './newsletter/newsletter';
import { changeMailbox, showMailbox } from './portal/mailbox-page';
import { addToMail, showMailboxes } from './portal/mailboxes-page';
import { changeSecondFactor, showSecondFactor } from './portal/second-factor-page';
import { changeSecurity, showSecurity } from './portal/security-page';
import { signInToPortal, signOutOfPortal } from './portal/sign-in-page';
import { savePicture, sendPicture } from './public-pictures/public-pictures';
import { subscribe, tellPushKey, unsubscribe } from './push/push-requests';
import { sendSharedPage, sharePage } from './shared-pages/shared-pages';
import { answerProgram, askToContinue } from './sign-in/authorize';
import { exchangeCode, signOut, signOutEverywhere } from './sign-in/session-requests';
import { followLink, sendMark } from './tracking/mark-requests';
import { streamMetadata, takeMetadata, tellLastChange } from './tracking/metadata-requests';

/** Everything that can be asked of the service, beside the files of its site. */
export const routes: readonly Route[] = [
  forAnybody('GET /first/:secret', showFirstForm),
  forAnybody('POST /first/:secret', addFirstPerson),

  forAnybody('GET /oauth/authorize', askToContinue),
  forAnybody('POST /oauth/authorize', answerProgram),
  forAnybody('GET /portal/mail', showMailboxes),
  forAnybody('POST /portal/mail', addToMail),
  forAnybody('GET /portal/mailbox', showMailbox),
  forAnybody('POST /portal/mailbox', changeMailbox),
  forAnybody('GET /portal/security', showSecurity),
  forAnybody('POST /portal/security', changeSecurity),
  forAnybody('GET /portal/second-factor', showSecondFactor),
  forAnybody('POST /portal/second-factor', changeSecondFactor),
  forAnybody('POST /portal/sign-in', signInToPortal),
  forAnybody('POST /portal/sign-out', signOutOfPortal),

  forAnybody('POST /v1/auth/oauth', exchangeCode),
  forPerson('POST /v1/auth/logout', signOut),
  forPerson('POST /v1/auth/logout-all', signOutEverywhere),

  forPerson('GET /v1/accounts', listAccounts),
  forPerson('POST /v1/accounts/refresh', listAccounts),
  forPerson('GET /v1/mailboxes/available', listOffered),
  forPerson('POST /v1/mailboxes/available', addOffered),
  forMailbox('PUT /v1/accounts/:mailbox/always-on', changeAlwaysOn),
  forMailbox('POST /v1/accounts/:mailbox/device-credential', issueDevicePassword),

  forMailbox('GET /mail/:mailbox/head', tellHead),
  forMailbox('GET /mail/:mailbox/streaming', streamLines),
  forMailbox('GET /mail/:mailbox/snapshot', sendSnapshot),
  forMailbox('POST /mail/:mailbox/tasks', acceptMessage),

  forPerson('GET /v1/auth/file-token', issueFileToken),
  forAnybody('GET /mail/:mailbox/files/:file/:name', sendFile),
  forMailbox('PUT /mail/:mailbox/files/:file/:name', storeFile),
  forMailbox('GET /mail/:mailbox/rfc2822', sendMessageSource),

  forAnybody('GET /o/:picture', sendMark),
  forAnybody('HEAD /o/:picture', sendMark),
  forAnybody('GET /link/:token/:index', followLink),
  forAnybody('HEAD /link/:token/:index', followLink),
  forPerson('POST /metadata/:account/:object/:plugin', takeMetadata),
  forPerson('GET /deltas/:account/head', tellLastChange),
  forPerson('GET /deltas/:account/streaming', streamMetadata),
  forPerson('POST /claims/:account', claimDeeds),

  forPerson('GET /v1/settings/keys', tellSettings),
  forPerson('POST /v1/settings/keys', changeSettings),
  forPerson('GET /v1/settings', tellNoOldSettings),
  forPerson('GET /v1/push/key', tellPushKey),
  forPerson('POST /v1/push/subscribe', subscribe),
  forPerson('POST /v1/push/unsubscribe', unsubscribe),

  forPerson('POST /api/save-public-asset', savePicture),
  forAnybody('GET /api/pictures/:name', sendPicture),
  forPerson('POST /api/share-static-page', sharePage),
  forAnybody('GET /api/pages/:name', sendSharedPage),
  forPerson('POST /api/grammar/check', checkGrammar),
  forPerson('GET /api/newsletter/first-account/:address', answerNewsletter),
  forPerson('POST /api/newsletter/first-account/:address', answerNewsletter),
  forPerson('DELETE /api/newsletter/first-account/:address', answerNewsletter),

  forMailbox('GET /mail/:mailbox/sieve', tellFilters),
  forMailbox('PUT /mail/:mailbox/sieve', publishFilters),
  forMailbox('POST /mail/:mailbox/sieve', removeFilters),
  forPerson('GET /v1/mailrules/:address', tellMailRules),
  forPerson('PUT /v1/mailrules/:address', replaceMailRules),
];
