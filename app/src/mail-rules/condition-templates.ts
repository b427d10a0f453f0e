import type { Account } from '../flux/models/account';
import type { Contact } from '../flux/models/contact';
import type { Message } from '../flux/models/message';
import { attachmentsAmong } from '../flux/models/utils/attachments';
import { contactsInText } from '../flux/stores/contacts-in-text';
import { localized } from '../intl';
import { visibleText } from '../services/search/visible-text';
import type { RuleCondition } from './mail-rule';
import { isAddressHeader } from './rule-headers';
import { Template, type TemplateOptions, type TemplateType } from './template';

/** What the comparators compare; undefined where the message does not tell it here. */
type Reader = (
  message: Message,
  condition: RuleCondition,
) => string | readonly (string | null)[] | undefined;

interface ConditionTemplate extends Template {
  readonly valueForMessage: Reader;
}

const { Enum, String } = Template.Type;

const yesOrNo = () => ({
  valueLabel: 'is:',
  values: [
    { name: localized('True'), value: 'true' },
    { name: localized('False'), value: 'false' },
  ],
});

export const ConditionTemplates: readonly ConditionTemplate[] = [
  condition('from', String, localized('From'), message => addressesOf(message.from)),
  condition('to', String, localized('To'), message => addressesOf(message.to)),
  condition('cc', String, localized('Cc'), message => addressesOf(message.cc)),
  condition('bcc', String, localized('Bcc'), message => addressesOf(message.bcc)),
  condition('anyRecipient', String, localized('Recipient'), ({ to, cc, bcc }) =>
    addressesOf([...to, ...cc, ...bcc]),
  ),
  condition('replyTo', String, localized('Reply to'), message => addressesOf(message.replyTo)),
  condition('sender', String, localized('Sender'), message => valuesOf('sender', message)),
  condition(
    'header',
    String,
    localized('Header'),
    (message, { field }) => valuesOf(field ?? '', message),
    { fieldLabel: localized('header:') },
  ),
  condition('anyAttachmentName', String, localized('Attachment name'), ({ files }) =>
    files.map(file => file.filename),
  ),
  condition(
    'hasAttachment',
    Enum,
    localized('Has attachment'),
    // As the paper clip in the list: most business mail has a logo in its text.
    ({ files }) => `${attachmentsAmong(files).length > 0}`,
    yesOrNo(),
  ),
  condition('starred', Enum, localized('Starred'), ({ starred }) => `${!!starred}`, yesOrNo()),
  condition('subject', String, localized('Subject'), message => message.subject),
  condition('body', String, localized('Body'), textOfBody),
];

export function ConditionTemplatesForAccount(account: Account | null | undefined) {
  return account ? ConditionTemplates : [];
}

const templatesByKey = new Map(ConditionTemplates.map(template => [template.key, template]));

/** Those of the messages for which the condition holds. */
export async function messagesMeeting(
  condition: RuleCondition,
  messages: readonly Message[],
): Promise<ReadonlySet<Message>> {
  const template = templatesByKey.get(condition.templateKey);
  if (!template) {
    console.warn(`Unknown mail rule condition template: ${condition.templateKey}`);
    return new Set();
  }
  const values = new Map(
    messages.map(message => [message, template.valueForMessage(message, condition)]),
  );
  // Nothing holds for what cannot be read here: "does not contain" would be true of all mail.
  const readable = messages.filter(message => values.get(message) !== undefined);
  const verdicts = await template.evaluateEach(
    condition,
    readable.map(message => values.get(message)),
  );
  return new Set(readable.filter((_, index) => verdicts[index]));
}

function condition(
  key: string,
  type: TemplateType,
  name: string,
  valueForMessage: Reader,
  options: TemplateOptions = {},
): ConditionTemplate {
  return Object.assign(new Template(key, type, { name, ...options }), { valueForMessage });
}

/** Each rule about texts asks for them. */
const texts = new WeakMap<Message, string>();

/** What people read of it, in one line: mail servers search that too. */
function textOfBody(message: Message): string | undefined {
  const { body, plaintext } = message;
  if (typeof body !== 'string') return undefined;
  const text =
    texts.get(message) ??
    (plaintext ? body : visibleText(body)).replace(/^(?:> ?)+/gm, '').replace(/\s+/g, ' ');
  texts.set(message, text);
  return text;
}

function addressesOf(contacts: readonly Contact[]) {
  return [...contacts.map(({ email }) => email), ...contacts.map(({ name }) => name)];
}

/** What a header says. Other mail than new one has come without its header. */
function valuesOf(name: string, { headerFields }: Message): readonly string[] | undefined {
  const wanted = name.trim().toLowerCase();
  if (!headerFields?.length) return undefined;
  const texts = headerFields.filter(([field]) => field === wanted).map(([, text]) => text);
  return isAddressHeader(wanted)
    ? [...texts, ...addressesOf(texts.flatMap(contactsInText))]
    : texts;
}
