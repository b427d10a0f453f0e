import {
  quickMarkup,
  shownPartOf,
  withReadStyles,
  withUnreadStyles,
  type Message,
} from 'quenby-exports';
import { sentencePieces } from './sentence-pieces';

interface Link {
  readonly address: string | null;
}

interface Candidate extends Link {
  readonly text: string;
}

const WAYS_TO_SAY_IT = [
  'unsubscribe',
  'unfollow',
  'opt[ -]{0,2}out',
  'email preferences',
  'subscription',
  'notification settings',
  'Remove yourself from this mailing',
  'afmeld',
  'afmelden',
  'af te melden voor',
  'darse de baja',
  'désabonnement',
  'désinscrire',
  'désinscription',
  'désabonner',
  "préférences d'email",
  "préférences d'abonnement",
  'отказаться от подписки',
  'одјавити',
  'afskrá',
  'לבטל את המנוי',
  'koupe abònman',
  '退订',
  '退訂',
  'إلغاء الاشتراك',
  'պետք է նախ միանալ',
  'abbestellen',
  'abbestellung',
  'abmelden',
  'abmeldung',
  'ausschreiben',
  'austragen',
  'avprenumerera',
  'avregistrera',
  'prenumeration',
  'notisinställningar',
];
const SPEAKS_OF_LEAVING = new RegExp(WAYS_TO_SAY_IT.join('|'), 'i');

const MOST_REMEMBERED = 150;
/** By message id, the one used longest ago first. */
const found = new Map<string, string | null>();

/** Where a link in the message leads by which its reader can leave the list. */
export function findBodyUnsubscribeLink(message: Message): string | null {
  const { id, body, plaintext } = message;
  let link = found.get(id);
  if (link === undefined) {
    // Tags in a plain text are none: of those, thousands may stand within each other.
    if (!body || plaintext) return null;
    // All of a message that was made to stop the window would take many seconds to parse.
    link = unsubscribeLinkIn(shownPartOf(message));
  }
  found.delete(id);
  found.set(id, link);
  if (found.size > MOST_REMEMBERED) found.delete(found.keys().next().value!);
  return link;
}

export function unsubscribeLinkIn(html: string): string | null {
  let fallback: string | null = null;
  for (const { address, text } of candidatesIn(html)) {
    if (address && SPEAKS_OF_LEAVING.test(address)) return address;
    if (SPEAKS_OF_LEAVING.test(text)) fallback = address;
  }
  return fallback;
}

/** The links outside of quotes, each with the words around it. The end of a message comes first. */
function* candidatesIn(html: string): Generator<Candidate> {
  const page = new DOMParser().parseFromString(withUnreadStyles(quickMarkup(html)), 'text/html');
  const parents = new Set<Element>();
  for (const link of page.querySelectorAll('a')) {
    if (link.parentElement && !link.closest('blockquote')) parents.add(link.parentElement);
  }
  // Links inside each other's surroundings have the same text read again for each of them. Somebody
  // who does that hundredfold wants the window to hang.
  let lettersToRead = html.length * 10;
  for (const parent of [...parents].reverse()) {
    lettersToRead -= parent.textContent.length;
    if (lettersToRead < 0) return;
    yield* candidatesBelow(parent);
  }
}

function* candidatesBelow(parent: Element): Generator<Candidate> {
  let link: Link | null = null;
  let text = '';
  for (const child of parent.childNodes) {
    if (child.nodeType === Node.COMMENT_NODE) continue;
    if (child.nodeName === 'A') {
      if (link && text) {
        yield { ...link, text };
        text = '';
      }
      const address = (child as Element).getAttribute('href');
      link = { address: address && withReadStyles(address).trim() };
    }
    const content = child.textContent ?? '';
    const pieces = sentencePieces(content);
    if (pieces.length === 0) text += content;
    for (const piece of pieces) {
      text += piece;
      if (!link) continue;
      yield { ...link, text };
      link = null;
      text = '';
    }
    text += ' ';
  }
  if (link && text) yield { ...link, text };
}
