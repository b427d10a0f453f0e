import { Unsupported } from './unsupported';

/** Each letter doubles them, and servers bound the length of a script. */
const MOST_FORMS = 32;
const ASCII = /[\0-\x7f]/;

/**
 * A text in all the ways in which capital and small letters can stand in it. Servers fold the case of ASCII
 * letters alone: these need no second form.
 */
export function formsOf(text: string): readonly string[] {
  let forms = [''];
  for (const letter of text) {
    const cases = ASCII.test(letter) ? [letter] : casesOf(letter);
    forms = forms.flatMap(start => cases.map(each => start + each));
    if (forms.length > MOST_FORMS) {
      throw new Unsupported('the server cannot ignore the case of so many letters');
    }
  }
  return forms;
}

function casesOf(letter: string): string[] {
  const small = letter.toLowerCase();
  // "ß" becomes "SS", which is another text.
  const capital = letter.toUpperCase();
  return capital === small || capital.toLowerCase() !== small ? [small] : [small, capital];
}
