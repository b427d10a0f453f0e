/*
 * Collects the scripted conversations and turns one of them into letters ready for filing. The
 * people are cast first; then each line is written in its author's mail program and becomes the
 * `earlier` message that the next one quotes. Subject, texts and file names draw on the words of
 * one occasion, and `first` and `sender` change with each line, so the lines must be handled in
 * order.
 */
import { attachment } from './attachments';
import { answeringTimes, type FiledLetter, type Occasion } from './letters';
import { write, type Earlier, type Written } from './mail-programs';
import { circles, firstNameOf, stranger, type Circle, type Person } from './people';
import type { Conversation, Line } from './texts/conversation';
import { easternLanguages } from './texts/eastern-languages';
import { englishPrivate } from './texts/english-private';
import { englishWork } from './texts/english-work';
import { german } from './texts/german';
import { romanceLanguages } from './texts/romance-languages';

export const conversations: readonly Conversation[] = [
  ...englishPrivate,
  ...englishWork,
  ...german,
  ...romanceLanguages,
  ...easternLanguages,
];

/** Circles that newcomers can belong to: their texts name nobody. */
const openCircles = new Set<Circle>(['friend', 'neighbour', 'colleague', 'client']);

/** @param newcomers how likely somebody writes who isn't among the regulars */
export function conversation(
  { with: circle, subject, messages }: Conversation,
  occasion: Occasion,
  newcomers: number,
): FiledLetter[] {
  const { random, words } = occasion;
  // An empty `known` leads to a stranger in the open circles; a closed circle picks among its own
  // people whatever `newcomers` says.
  const meet = (known: readonly Person[]) =>
    openCircles.has(circle) && (known.length === 0 || random.chance(newcomers))
      ? stranger(random)
      : random.pick(known);
  const them = meet(circles[circle]);
  const another = meet(circles[circle].filter(person => person !== them));
  // People answer in the language they were written to.
  const me: Person = { ...occasion.owner, language: them.language };
  // Authors and `everybody` must share these objects, since recipients are found by identity.
  const people = { them, me, another };
  const everybody = messages.some(({ by }) => by === 'another') ? [them, me, another] : [them, me];

  const topic = occasion.say(subject);
  const times = answeringTimes(messages.length, occasion.end, random);
  const letters: FiledLetter[] = [];
  const references: string[] = [];
  let earlier: Earlier | undefined;
  messages.forEach((line, i) => {
    const from = people[line.by];
    // With three people, a line by `them` goes to `me`, with `another` in copy.
    const [to, ...cc] = everybody.filter(person => person !== from);
    words.set('first', firstNameOf(line.by === 'me' ? them : me));
    words.set('sender', firstNameOf(from));
    const own = occasion.say(line.text);
    // Put before the bare topic, so a third answer still has one prefix.
    const reply = from.language === 'de' && from.program === 'office' ? 'AW: ' : 'Re: ';
    const letter = {
      from,
      to: [to!],
      cc,
      subject: i === 0 ? topic : reply + topic,
      date: times[i]!,
      messageId: occasion.messageId(from),
      references: [...references],
      ...withFiles(write(own, from, earlier), line, own, occasion),
    };
    // Added after the letter has copied the list, so no letter refers to itself: the third holds
    // the ids of the first two.
    references.push(letter.messageId);
    earlier = { ...letter, own };
    letters.push({
      ...letter,
      kind: line.by === 'me' ? 'sent' : 'talk',
      answered: messages[i + 1]?.by === 'me',
      project: words.get('project'),
    });
  });
  return letters;
}

const START_OF_TEXT = /<body[^>]*>|<div dir="\w+">/;

/** Attaches a line's files; pictures that the text shows stand above it. */
function withFiles(written: Written, { files }: Line, own: string, occasion: Occasion) {
  const attached = files.map(name => attachment(occasion.say(name), own, occasion));
  const pictures = attached
    .filter(({ contentId }) => contentId)
    .map(({ contentId, name }) => `<img src="cid:${contentId}" alt="${name}" width="480"><br><br>`)
    .join('');
  // A function as replacement keeps any `$` in a file name literal. Plain mail has no html, so its
  // pictures are just attached.
  const html = written.html?.replace(START_OF_TEXT, start => start + pictures);
  return { ...written, html, files: attached };
}
