import { commonDomains } from './common-domains';

type Address = string | null | undefined;

/** What an address without a usable form gives; it stands for no mailbox. */
const NO_MAILBOX = '@';

/** Under both, Gmail has the same mailboxes, and dots don't count. With a domain of one's own they do, there, too. */
const GMAIL_DOMAINS = ['gmail.com', 'googlemail.com'];

/**
 * The form under which two addresses reach the same mailbox: "Ann+shops@Example.org" and
 * "ann@example.org" are both "ann@example.org".
 */
export function toEquivalentEmailForm(email: Address): string {
  const address = email ?? '';
  const at = address.lastIndexOf('@');
  const beforeAt = address.slice(0, Math.max(at, 0));
  const user = beforeAt.split('+')[0];
  const domain = address.slice(at + 1);
  if (!user || !domain) return NO_MAILBOX;
  if (GMAIL_DOMAINS.includes(normalized(domain))) {
    return `${normalized(user).replaceAll('.', '')}@${GMAIL_DOMAINS[0]}`;
  }
  return `${user}@${domain}`.trim().toLowerCase();
}

export function emailIsEquivalent(email1: Address, email2: Address): boolean {
  if (normalized(email1) === normalized(email2)) return true;
  const form = toEquivalentEmailForm(email1);
  // Two different texts that are no addresses must not pass for one and the same mailbox.
  return form !== NO_MAILBOX && form === toEquivalentEmailForm(email2);
}

export function emailsHaveSameDomain(...emails: Address[]): boolean {
  if (emails.length < 2) return false;
  const [first, ...others] = emails.map(domainOf);
  return first !== '' && others.every(domain => domain === first);
}

/** Whether the domain is a large provider's, and so tells nothing about the person's company. */
export function emailHasCommonDomain(email: Address): boolean {
  return Object.hasOwn(commonDomains, domainOf(email));
}

const LONGEST_HUMAN_ADDRESS = 48;
const MOST_DIGITS_OF_A_HUMAN = 5;

/** Words that stand in front of one of these marks: "team@", but not "teamwork@". */
const AUTOMATED_NAMES = [
  'bounce[s]?',
  'notification[s]?',
  'jobs',
  'developer',
  'receipts',
  'support',
  'billing',
  'ebill',
  'hello',
  'customercare',
  'contact',
  'team',
  'status',
  'alert[s]?',
  '[-_]tracking',
  '[-_]reply',
  'email',
  'welcome',
  'news',
  'info',
  'automated',
  'list[s]?',
  'distribute[s]?',
  'catchall',
  'catch[-_]all',
];

const AUTOMATED_PARTS = [
  'no[-_]?reply',
  'do[-_]?not[-_]?reply',
  'postmaster',
  'notify',
  'auto[-_]confirm',
  'invitations',
  'newsletter',
  'reply[-_]',
  'room[-_]',
];

const AUTOMATED_SENDER = new RegExp(
  `(?:${AUTOMATED_NAMES.join('|')})[-@+=]|${AUTOMATED_PARTS.join('|')}`,
  'i',
);

/** Whether the address looks like a robot's, a service's or a list's. */
export function likelyNonHumanEmail(email: Address): boolean {
  const address = email ?? '';
  if (address.length > LONGEST_HUMAN_ADDRESS) return true;
  const digits = address.split('@')[0]!.match(/\d/g) ?? [];
  return digits.length > MOST_DIGITS_OF_A_HUMAN || AUTOMATED_SENDER.test(address);
}

function domainOf(email: Address): string {
  return normalized(email).split('@').pop()!;
}

function normalized(email: Address): string {
  return (email ?? '').toLowerCase().trim();
}
