import Database from 'better-sqlite3';
import { join } from 'node:path';

/** How many conversations lie from one with the word to the next. */
export const WORDS = { invoice: 10, meeting: 2 } as const;

const WORDS_PER_MAIL = 200;
const VOCABULARY = Array.from({ length: 20_000 }, (_word, number) => wordOf(number));

/** Gives the conversations of `fillInbox` texts to be searched, about as long as those of real mail. */
export function fillSearchRows(configDir: string, count: number): void {
  const database = new Database(join(configDir, 'larchfield.db'));
  database.pragma('synchronous = OFF');
  const add = database.prepare('INSERT INTO ThreadSearch VALUES (?, ?, ?, ?, ?, ?)');
  const note = database.prepare("INSERT INTO EngineSearchRow VALUES (?, 'account', ?, 0)");
  database.transaction(() => {
    for (let number = 0; number < count; number++) {
      const people = ['Ann ann@example.com', `Person ${number % 997} p${number % 997}@a.org`];
      const texts = [`Conversation ${number}`, ...people, 'inbox', textOf(number)];
      note.run(`thread${number}`, add.run(`thread${number}`, ...texts).lastInsertRowid);
    }
  })();
  database.close();
}

function textOf(number: number): string {
  // Some words are common and most are rare, as in any language.
  const words = Array.from({ length: WORDS_PER_MAIL }, (_word, place) => {
    const share = ((number * 7919 + place * 104_729) % 99_991) / 99_991;
    return VOCABULARY[Math.floor(share ** 3 * VOCABULARY.length)];
  });
  const found = Object.entries(WORDS).filter(([, distance]) => number % distance === 0);
  return [...words, ...found.map(([word]) => word)].join(' ');
}

function wordOf(number: number): string {
  let word = '';
  for (let rest = number + 1000; rest > 0; rest = Math.floor(rest / 17)) {
    word += 'bcdfghklmnprstvwz'[rest % 17]! + 'aeiou'[rest % 5]!;
  }
  return word;
}
