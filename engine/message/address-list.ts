import parseAddresses from 'nodemailer/lib/addressparser';
import type { ContactJSON } from '../model-json';
import { drawableText } from './drawable-text';
import { replaceWords } from './encoded-words';

const LONGEST_NAME = 200;

/** Runs in which an address could stand. */
const WORD = /[^\s<>()[\]",;:\\]+/g;
/** Private characters that mark the place of a decoded text while the list is taken apart. */
const PLACE = /\ue000(\d+)\ue001/g;

/**
 * The people a header field names, members of groups among them. An entry without any address keeps
 * its name: that is how servers sign the messages that tell of a failed delivery.
 */
export function contactsIn(field: string): ContactJSON[] {
  if (!field) return [];
  const decoded: string[] = [];
  // Commas, brackets and colons in a decoded name must not part the list.
  const list = replaceWords(field, text => `\ue000${decoded.push(text) - 1}\ue001`);
  const withNames = (text: string) =>
    text.replace(PLACE, (place, index: string) => decoded[Number(index)] ?? place);

  return parseAddresses(list, { flatten: true })
    .map(({ name, address }) => {
      if (address) return contact(withNames(name), withNames(address));
      return contactInText(withNames(name));
    })
    .filter(({ name, email }) => name !== '' || email !== '');
}

/** What a careful reading refuses, read as the client reads text that somebody typed. */
function contactInText(text: string): ContactJSON {
  const matches = [...text.matchAll(WORD)].filter(([word]) => /^[^@]+@[^@]+$/.test(word));
  const isBracketed = (match: RegExpExecArray) =>
    text[match.index - 1] === '<' && text[match.index + match[0].length] === '>';
  const address = matches.findLast(isBracketed) ?? matches[matches.length - 1];
  if (!address) return contact(text, '');
  return contact(text.slice(0, address.index).replace(/[\s<("]{1,9}$/, ''), address[0]);
}

function contact(name: string, email: string): ContactJSON {
  return {
    name: drawableText(name.replace(/[\0-\x20\x7f]+/g, ' ').trim(), LONGEST_NAME),
    email,
    __cls: 'Contact',
  };
}
