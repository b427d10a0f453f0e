import { imapUtf7 } from '../../app/src/utils/imap-utf7';
import type { Maildir, MessageFlag } from '../mail-server';
import type { GmailMailbox } from '../mail-server/gmail/gmail-mailbox';
import { newsletter, notice, receipt } from './bulk-mail';
import { conversation, conversations } from './conversations';
import { discussion } from './discussion';
import { invitation } from './invitation';
import { awake, Occasion, type FiledLetter, type Owner } from './letters';
import { write } from './mail-programs';
import { compose } from './mime';
import { Deck, Random } from './random';
import { drafts } from './texts/drafts';
import { newsletters } from './texts/newsletters';
import { junk, notices } from './texts/notices';
import { shops } from './texts/shops';

export interface MailboxOptions {
  readonly email: string;
  /** How many messages, in all folders together. */
  readonly messages: number;
  /** What the address is used for; a private one if absent. */
  readonly life?: Owner['life'];
  /** Another number gives another mailbox, the same number the same one. */
  readonly seed?: number;
  /** Where newsletters have their pictures; nowhere if absent. */
  readonly pictures?: string;
  /** When the newest message arrives; now if absent. */
  readonly until?: Date;
}

export interface MailboxMessage extends FiledLetter {
  /** The parts of the folder's path; none for the inbox. */
  readonly folder: readonly string[];
  readonly flags: readonly MessageFlag[];
}

const DAY = 24 * 3_600_000;
/** Nobody keeps more years than this, so larger mailboxes are busier ones. */
const MOST_DAYS = 12 * 365;
const MESSAGES_A_DAY = 13;

/** The mailbox of Nora Lind, who plans parks and squares: newest conversations first. */
export function* mailbox(options: MailboxOptions): Generator<MailboxMessage> {
  const { email, messages, life = 'private', seed = 1, until = new Date() } = options;
  const random = new Random(seed);
  const owner: Owner = { name: 'Nora Lind', email, life, language: 'en', program: 'webmail' };
  const next = writersOf(life, random, options.pictures);
  const daysForEach = Math.min(1 / MESSAGES_A_DAY, MOST_DAYS / messages);

  let left = messages;
  for (const draft of drafts[life].slice(0, messages / 20)) {
    yield {
      ...unfinished(draft, new Occasion(owner, random, until)),
      folder: ['Drafts'],
      flags: ['\\Draft', '\\Seen'],
    };
    left -= 1;
  }
  let end = until.getTime() - random.next() * 3_600_000;
  while (left > 0) {
    const age = (until.getTime() - end) / DAY;
    const thread = next(new Occasion(owner, random, awake(new Date(end))), age).slice(-left);
    for (const letter of thread) yield { ...letter, ...filed(letter, until, random) };
    left -= thread.length;
    // Times between conversations differ as they do in life: many short ones, some long.
    end -= -Math.log(1 - random.next()) * thread.length * daysForEach * DAY;
  }
}

function unfinished([subject, text]: readonly [string, string], occasion: Occasion): FiledLetter {
  const { owner, random, end } = occasion;
  return {
    ...write(text, owner),
    from: owner,
    to: [],
    subject,
    date: new Date(end.getTime() - random.between(1, 90) * 3_600_000),
    messageId: occasion.messageId(owner),
    kind: 'draft',
  };
}

/** Writes a mailbox straight into the server's folders. */
export function fillMailbox(maildir: Maildir, options: MailboxOptions): void {
  for (const { folder, flags, ...letter } of mailbox(options)) {
    maildir.write(maildir.path(...folder), compose(letter), { flags, date: letter.date });
  }
}

/**
 * The same at Gmail. There much of the inbox counts as important, and what filters have labelled stays in it
 * as well.
 */
export function fillGmail(gmail: GmailMailbox, options: MailboxOptions): void {
  const { names } = gmail;
  const paths = new Map([
    ['', 'INBOX'],
    ['Archive', names.all],
    ['Drafts', names.drafts],
    ['Junk', names.spam],
    ['Sent', names.sent],
    ['Trash', names.trash],
  ]);
  const random = new Random(options.seed ?? 1);
  // Gmail numbers them as they come, and the mailbox begins with the newest.
  for (const { folder, flags, ...letter } of [...mailbox(options)].reverse()) {
    const name = folder.map(imapUtf7.encode).join('/');
    const own = paths.get(name);
    if (!own) gmail.create(name);
    const labels = [own ?? name];
    if (own === 'INBOX' && random.chance(0.4)) labels.push(names.important);
    if (!own && random.chance(0.3)) labels.push('INBOX');
    gmail.add(Buffer.from(compose(letter)), labels, { flags, date: letter.date });
  }
}

/** Writes one conversation of any sort; `age` in days. */
function writersOf(life: Owner['life'], random: Random, pictures?: string) {
  const isOurs = (item: { life: Owner['life'] }) => item.life === life;
  const decks = {
    conversations: new Deck(conversations.filter(isOurs), random),
    newsletters: new Deck(newsletters.filter(isOurs), random),
    shops: new Deck(shops.filter(isOurs), random),
    notices: new Deck(notices.filter(isOurs), random),
    junk: new Deck(junk, random),
  };
  return (occasion: Occasion, age: number): FiledLetter[] => {
    const sort = random.next();
    // The first screen shows people who know each other; the crowd is further down.
    if (sort < 0.5) return conversation(decks.conversations.draw(), occasion, age < 30 ? 0 : 0.6);
    if (sort < 0.68) return [newsletter(decks.newsletters.draw(), occasion, pictures)];
    if (sort < 0.73) return receipt(decks.shops.draw(), occasion);
    if (sort < 0.87) return [notice(decks.notices.draw(), occasion, 'notice')];
    if (sort < 0.93) return invitation(occasion);
    if (sort < 0.96) return [notice(decks.junk.draw(), occasion, 'junk')];
    return discussion(random.chance(0.1) ? random.between(20, 60) : random.between(2, 9), occasion);
  };
}

/** Where a message lies by now, and how it is marked. */
function filed(
  { kind, answered, project, date }: FiledLetter,
  until: Date,
  random: Random,
): Pick<MailboxMessage, 'folder' | 'flags'> {
  const days = (until.getTime() - date.getTime()) / DAY;
  const isRead =
    kind === 'sent' || answered || random.chance(days < 1 ? 0.3 : days < 10 ? 0.75 : 0.97);
  const flags: MessageFlag[] = [];
  if (isRead) flags.push('\\Seen');
  if (answered) flags.push('\\Answered');
  if (kind === 'talk' && random.chance(0.05)) flags.push('\\Flagged');
  return { folder: folderOf(kind, days, project, random), flags };
}

function folderOf(
  kind: FiledLetter['kind'],
  days: number,
  project: string | undefined,
  random: Random,
): readonly string[] {
  if (kind === 'sent') return ['Sent'];
  if (kind === 'junk') return ['Junk'];
  if (kind === 'list') return ['Lists', 'Allotments'];
  // Some tidy up now and then; much stays where it came.
  if (days < 14 || random.chance(0.55)) return [];
  if (kind === 'receipt') return ['Receipts'];
  if (kind !== 'talk') return random.chance(0.6) ? ['Trash'] : ['Archive'];
  if (project) return ['Projects', project];
  return random.chance(0.25) ? ['Möbel & Pläne'] : ['Archive'];
}
