/*
 * Provides the people who write the generated mail: a fixed cast sorted by how the owner knows
 * them, and strangers put together from lists of names. Each person carries a language and a mail
 * program, which later decide how their text is encoded, so a change here also changes the bytes
 * of their messages. Strangers come from the random source passed in, so the order of draws and
 * the contents of the lists help decide what a seed gives.
 */
import type { MailProgram } from './mail-programs';
import type { Random } from './random';

/**
 * The language picks the encoding in `textPart`: "zh" goes out as GB18030, while "ja", "he" and
 * "ar" become UTF-8 in base64. Any other, a newly added one too, falls through to
 * quoted-printable, which suits text that is mostly ASCII.
 */
export type Language = 'en' | 'de' | 'fr' | 'es' | 'he' | 'ar' | 'ja' | 'zh';

/**
 * The mailbox's owner is passed as a sender too, and so has to carry the same required fields.
 */
export interface Person {
  /**
   * May hold any script, since headers encode what is not ASCII. `firstNameOf` splits it at the
   * first space, so the order of its parts matters: "佐藤 遥" gives "佐藤様".
   */
  readonly name: string;
  /**
   * Goes into the headers as it stands, without the encoding that names get, so it has to stay
   * ASCII.
   */
  readonly email: string;
  readonly language: Language;
  /**
   * For "plain" this comes before the language: text with no character above U+00FF is sent as
   * ISO-8859-1 in 8 bits. A single character beyond that, such as a curly quote, sends the text on
   * to the choice by language.
   */
  readonly program: MailProgram;
  /** Below every mail. */
  readonly signature?: string;
}

/** How the owner of the mailbox knows somebody. */
export type Circle =
  | 'mother'
  | 'brother'
  | 'aunt'
  | 'friend'
  | 'neighbour'
  | 'joiner'
  | 'bicycles'
  | 'school'
  | 'colleague'
  | 'client'
  | 'nursery'
  | 'paving'
  | 'friendDe'
  | 'landlord'
  | 'clientFr'
  | 'friendEs'
  | 'friendHe'
  | 'clientAr'
  | 'supplierJa'
  | 'friendZh';

/**
 * Name and address are both plain strings, so the compiler doesn't notice when they are swapped.
 * Without a signature the field is there but undefined.
 */
const person = (
  name: string,
  email: string,
  language: Language,
  program: MailProgram,
  signature?: string,
): Person => ({ name, email, language, program, signature });

/** The people who write again and again. */
export const circles: Readonly<Record<Circle, readonly Person[]>> = {
  mother: [person('Kerstin Lind', 'kerstin.lind@example.net', 'en', 'phone')],
  brother: [person('Jonas Lind', 'jonas@lindwerk.example', 'en', 'webmail')],
  aunt: [person('Birgit Aalto', 'birgit.aalto@example.net', 'en', 'office')],
  friend: [
    person('Maya Petrov', 'maya.petrov@example.com', 'en', 'webmail'),
    person('Sam Whitlock', 'sam@whitlock.example', 'en', 'phone'),
    person('Priya Nair', 'priya.nair@example.com', 'en', 'webmail'),
    person('Theo Marsh', 'theo.marsh@example.net', 'en', 'desktop'),
    person('Hannah Quist', 'hannah.quist@example.com', 'en', 'phone'),
  ],
  neighbour: [
    person('Walter Brandt', 'w.brandt@example.net', 'en', 'plain'),
    person('Olive Carmody', 'olive.carmody@example.com', 'en', 'phone'),
  ],
  joiner: [
    person(
      'Marek Dvorak',
      'office@dvorak-joinery.example',
      'en',
      'office',
      'Marek Dvorak\nDvorak Joinery, 8 Sawmill Lane\nMobile 0555 014 220',
    ),
  ],
  bicycles: [
    person(
      'Lucy Tanner',
      'lucy@tannerbikes.example',
      'en',
      'desktop',
      'Lucy\nTanner Bikes - open Tuesday to Saturday',
    ),
  ],
  school: [
    person(
      'Elin Forsberg',
      'forsberg@hillsideschool.example',
      'en',
      'office',
      'Elin Forsberg\nClass teacher 3b\nHillside School',
    ),
  ],
  colleague: [
    person(
      'Daniel Okafor',
      'daniel@fieldwork.example',
      'en',
      'office',
      'Daniel Okafor\nProject lead\nFieldwork Landscape Studio',
    ),
    person(
      'Ingrid Voss',
      'ingrid@fieldwork.example',
      'en',
      'desktop',
      'Ingrid Voss\nFieldwork Landscape Studio',
    ),
    person('Rafael Moura', 'rafael@fieldwork.example', 'en', 'webmail'),
    person('Beth Lowry', 'beth@fieldwork.example', 'en', 'phone'),
  ],
  client: [
    person(
      'Margaret Ellison',
      'm.ellison@rivertown-council.example',
      'en',
      'office',
      'Margaret Ellison\nParks and Open Spaces\nRivertown Council',
    ),
    person(
      'Adrian Pike',
      'adrian.pike@oldmill-housing.example',
      'en',
      'office',
      'Adrian Pike\nOld Mill Housing Association\nTelephone 0555 018 300',
    ),
    person('Sofia Lindqvist', 'sofia@harbourmuseum.example', 'en', 'webmail'),
  ],
  nursery: [
    person(
      'Gordon Hale',
      'gordon@hale-nurseries.example',
      'en',
      'plain',
      'Gordon Hale\nHale Nurseries - trees and hedging since 1961',
    ),
  ],
  paving: [
    person(
      'Petra Novak',
      'sales@stonebridge-paving.example',
      'en',
      'office',
      'Petra Novak\nStonebridge Paving',
    ),
  ],
  friendDe: [
    person('Lena Hartmann', 'lena.hartmann@example.net', 'de', 'desktop'),
    person('Felix Böhm', 'felix.boehm@example.com', 'de', 'phone'),
  ],
  landlord: [
    person(
      'Jürgen Wößner',
      'hausverwaltung@woessner.example',
      'de',
      'office',
      'Jürgen Wößner\nHausverwaltung Wößner GmbH\nSprechzeiten Mo-Do 9-12 Uhr',
    ),
  ],
  clientFr: [
    person(
      'Hélène Fabre',
      'helene.fabre@ville-belmont.example',
      'fr',
      'office',
      'Hélène Fabre\nService des espaces verts\nVille de Belmont',
    ),
  ],
  friendEs: [person('Tomás Rivera', 'tomas.rivera@example.com', 'es', 'webmail')],
  friendHe: [person('יעל שדה', 'yael.sade@example.com', 'he', 'webmail')],
  clientAr: [person('عمر الحداد', 'omar.haddad@cedar-gardens.example', 'ar', 'webmail')],
  supplierJa: [
    person('佐藤 遥', 'sato@niwaishi.example', 'ja', 'desktop', '佐藤 遥\n庭石工房 さとう'),
  ],
  friendZh: [person('陈静', 'chen.jing@example.com', 'zh', 'webmail')],
};

/**
 * Line breaks separate names just as spaces do, so a name of two words would fall apart into two
 * entries, and a space next to either backtick would add an empty one. The names also become
 * addresses, which is why they are ASCII only, without accents.
 */
const firstNames =
  `Abigail Adam Agnes Aisha Albert Alice Amir Anika Arthur Astrid Aurora Bastian Beatrice Bruno Camille
Carlos Cecilia Clara Conrad Dalia David Diego Dora Edith Edwin Elias Elsa Emeka Emil Erik Esther Eva Fatima Felicity
Fiona Florian Frances Gabriel Greta Gustav Harriet Hassan Helen Hugo Ida Imogen Ines Irene Isaac Jakob Janet Joanna
Johan Josef Judith Julia Karim Katrin Kenji Laila Lars Laura Leo Lidia Linus Lorenzo Lucia Magnus Malik Mara Marcus
Maren Margit Martha Mathilda Mei Milo Mina Mira Nadia Naomi Nils Noah Olga Oscar Otto Pablo Paula Piotr Rachel Ravi
Rosa Ruth Samira Selma Simon Sonja Stefan Sunita Tamar Teresa Thea Tobias Ulla Vera Victor Viola Wanda Yusuf Zoe`.split(
    /\s+/,
  );
/**
 * The same rules hold here as for the first names. The length of a name counts as well, since it
 * helps to choose the mail program.
 */
const lastNames =
  `Abbott Ackermann Amsel Andersson Arden Bakker Barlow Becker Bellamy Berg Birch Blom Bower Brook Castellan
Chaudhry Clay Coburn Cortez Crane Dahl Dawes Demir Dunmore Eklund Ellery Engel Fairley Falk Ferrer Finch Foss Garland
Gilmour Granger Haas Hadley Halloran Hartley Hedges Holm Horvat Ibarra Ilves Ives Jansen Jarvis Juniper Kaya Keller
Kerr Kimura Kovac Kranz Larkin Laurent Leclerc Lindholm Lowell Maas Marlow Mercer Moller Morrow Nadel Neville Nielsen
Norden Oakes Okoro Olsen Ortega Osman Pascoe Pell Perrin Quayle Ramsey Rasmussen Reyes Rowan Sadler Salinas Sato
Seidel Shah Sorensen Stanton Stein Strand Tamm Thorne Tierney Tran Ulrich Vance Varga Vidal Wagner Waverley Weller
Winter Wolfe Wynn Yilmaz York Zeller`.split(/\s+/);
/**
 * All of these are names reserved for examples, so no generated address can belong to a real
 * mailbox.
 */
const domains = [
  'example.com',
  'example.net',
  'example.org',
  'postbox.example',
  'mailhaven.example',
];
/**
 * Entries that come twice are weights: "webmail" and "phone" each take two of the seven places.
 * Strangers find their program by position, so another order or another length gives many of them
 * a different one.
 */
const programs: readonly MailProgram[] = [
  'webmail',
  'webmail',
  'phone',
  'phone',
  'office',
  'desktop',
  'plain',
];

/** Somebody from the crowd: a large mailbox knows thousands of people. */
export function stranger(random: Random): Person {
  // The three draws, first name, last name and domain, have to keep this order, or the same seed
  // gives other people. Nothing remembers who was drawn before, so the same person can turn up
  // again, as a new but equal object.
  const first = random.pick(firstNames);
  const last = random.pick(lastNames);
  // The dot parts first name from last, and no name in the lists contains one, so an address
  // stands for just one pair of names. Their lengths then settle the program: Adam Berg gives 4 *
  // 3 + 4 = 16, and 16 % 7 = 2, which is "phone". The domain has no part in this, so Adam Berg
  // uses "phone" at each of them.
  const email = `${first}.${last}@${random.pick(domains)}`.toLowerCase();
  // The same address always writes with the same program.
  return person(
    `${first} ${last}`,
    email,
    'en',
    programs[(first.length * 3 + last.length) % programs.length]!,
  );
}

/** What a friend calls them. */
export const firstNameOf = ({ name, language }: Person) =>
  language === 'ja' ? `${name.split(' ')[0]}様` : language === 'zh' ? name : name.split(' ')[0]!;
