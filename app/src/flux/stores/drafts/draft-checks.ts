import { wrapPlaintext } from '../../../components/composer-editor/plaintext';
import { localized } from '../../../intl';
import { RegExpUtils } from '../../../regexp-utils';
import * as ExtensionRegistry from '../../../registries/extension-registry';
import { harmlessMarkup } from '../../../services/harmless-markup';
import { QuotedHTMLTransformer } from '../../../services/quoted-html-transformer';
import type { Contact } from '../../models/contact';
import type { Message } from '../../models/message';
import { isInText } from '../../models/utils/files-in-text';
import { AccountStore } from '../account-store';
import { ContactStore } from '../contact-store';
import { strangerGreetedIn } from './greeted-name';

export interface DraftProblems {
  readonly miscErrors: readonly string[];
  readonly miscWarnings: readonly string[];
}

export interface RecipientProblems {
  readonly recipientErrors: readonly string[];
  readonly recipientWarnings: readonly string[];
}

export function hasSendableFrom({ from }: Message): boolean {
  return Boolean(from[0] && AccountStore.accountForEmail(from[0].email));
}

export function unsendableFromMessage(): string {
  return localized(
    'The From address is not one of your accounts or aliases. Choose a From address and try again.',
  );
}

export function problemsOfDraft(draft: Message, answersEveryone: boolean): DraftProblems {
  const miscWarnings: string[] = [];
  if (draft.subject === '') miscWarnings.push(localized('The subject field is blank.'));
  if (answersEveryone) {
    miscWarnings.push(localized('You are replying to everyone. Are you sure?'));
  }
  const ownText = ownTextOf(draft);
  if (ownText.toLowerCase().includes('attach') && !hasOwnFiles(draft, ownText)) {
    miscWarnings.push(localized('The message mentions an attachment but none are attached.'));
  }
  for (const extension of ExtensionRegistry.Composer.extensions()) {
    try {
      miscWarnings.push(...(extension.warningsForSending?.({ draft }) ?? []));
    } catch (error) {
      // It must not keep people from sending.
      const message = `${extension.name} could not check a draft`;
      AppEnv.reportError(new Error(message, { cause: error }));
    }
  }
  return { miscErrors: hasSendableFrom(draft) ? [] : [unsendableFromMessage()], miscWarnings };
}

/** The pictures of a quote are there by themselves. */
function hasOwnFiles({ files, body, plaintext }: Message, ownText: string): boolean {
  const text = { body: body ?? '', plaintext };
  return files.some(file => !isInText(file, text) || isInText(file, { body: ownText }));
}

export function problemsOfRecipients(draft: Message): RecipientProblems {
  const recipients = [...draft.to, ...draft.cc, ...draft.bcc];
  const recipientErrors = recipients
    .filter(recipient => !ContactStore.isValidContact(recipient))
    .map(({ email }) =>
      localized(
        '%@ is not a valid email address - please remove or edit it before sending.',
        email,
      ),
    );
  if (draft.to.length === 0 && recipients.every(isAutomaticCopyOf(draft))) {
    recipientErrors.push(
      localized('You need to provide one or more recipients before sending the message.'),
    );
  }
  if (recipientErrors.length > 0) return { recipientErrors, recipientWarnings: [] };

  const stranger = strangerGreetedIn(ownTextOf(draft), recipients);
  const recipientWarnings = stranger
    ? [
        localized(
          'The message is addressed to a name that doesn\'t appear to be a recipient ("%@")',
          stranger,
        ),
      ]
    : [];
  return { recipientErrors, recipientWarnings };
}

/** Whoever presses "Send" too early has named nobody yet, and only these would get the message. */
function isAutomaticCopyOf({ accountId }: Message) {
  const { value = '' } = AccountStore.accountForId(accountId)?.autoaddress ?? {};
  const copies = value.toLowerCase().split(/[\s,;<>]+/);
  return ({ email }: Contact) => copies.includes(email.toLowerCase());
}

/** What the person has written themselves, in HTML still with its tags: no quote and no signature. */
function ownTextOf({ body, plaintext }: Message): string {
  const text = (body ?? '').trim();
  return plaintext ? withoutPlainQuote(text) : withoutQuoteOrSignature(text);
}

function withoutQuoteOrSignature(html: string): string {
  const text = QuotedHTMLTransformer.removeQuotedHTML(harmlessMarkup(html));
  const signature = text.search(RegExpUtils.quenbySignatureRegex());
  const unsigned = signature === -1 ? text : text.slice(0, signature);
  return unsigned.split('<signature>')[0]!;
}

const ATTRIBUTION_OR_QUOTED_LINE = /^(?:On .+ wrote:|>.*)$/gm;
const FORWARDED_MESSAGE = /^-{10} .+ -{9}$[^]*/m;

/** What stands below a quoted line counts: there people answer it. */
function withoutPlainQuote(text: string): string {
  return wrapPlaintext(text, Infinity)
    .replace(FORWARDED_MESSAGE, '')
    .replace(ATTRIBUTION_OR_QUOTED_LINE, '');
}
