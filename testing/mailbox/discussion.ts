/*
 * Builds the messages of one mailing list thread, oldest first, around a single random topic. The
 * first message asks the topic's question, and each later one answers a message already in `sent`,
 * quoting it and extending its references.
 */
import { answeringTimes, type FiledLetter, type Occasion } from './letters';
import { write, type Earlier } from './mail-programs';
import { stranger, type Person } from './people';
import { endings, listAddress, listName, openings, points, topics } from './texts/mailing-list';

const footer = `\n\n_______________________________________________\n${listName} mailing list\n${listAddress}`;

/** A mailing list takes up a question; the answers branch, since people answer each other. */
export function discussion(length: number, occasion: Occasion): FiledLetter[] {
  const { random } = occasion;
  const list: Person = { name: 'Allotments', email: listAddress, language: 'en', program: 'plain' };
  // Between 3 and 14 people; `Array.from` drops the fraction, so 5 messages give 5.5 and thus 5
  // members.
  const members = Array.from({ length: Math.min(14, 3 + length / 2) }, () => stranger(random));
  const topic = random.pick(topics);
  const times = answeringTimes(length, occasion.end, random);
  const sent: Array<Earlier & FiledLetter> = [];
  const wordsOnceSaid = (texts: readonly string[]) => {
    // The next speaker has other days and prices in mind.
    if (random.chance(0.5)) occasion.words.clear();
    return occasion.say(random.pick(texts));
  };
  for (const date of times) {
    // Picking among the last four lets two answers share a parent, yet keeps old messages from
    // being revived.
    const answered = sent.length ? random.pick(sent.slice(-4)) : undefined;
    const from: Person = { ...random.pick(members), program: 'plain' };
    const own = answered
      ? [openings, points, endings].map(wordsOnceSaid).join('\n\n').trim()
      : occasion.say(topic.question);
    // The footer is added to the result below, so an answer quotes the footer of its parent too,
    // unless `write` has shortened the quotation to `own`.
    const { text } = write(own, from, answered);
    sent.push({
      from,
      to: [list],
      subject: `${answered ? 'Re: ' : ''}[${listName}] ${topic.subject}`,
      date,
      messageId: occasion.messageId(from),
      references: answered ? [...(answered.references ?? []), answered.messageId] : [],
      headers: {
        'List-Id': `Riverside allotments <${listAddress.replace('@', '.')}>`,
        'List-Post': `<mailto:${listAddress}>`,
        'List-Unsubscribe': `<mailto:${listName}-leave@${listAddress.split('@')[1]}>`,
        Precedence: 'list',
      },
      text: text + footer,
      own,
      kind: 'list',
    });
  }
  return sent;
}
