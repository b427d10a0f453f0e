export function escapeRegExp(text: string): string {
  return text.replace(/[-[\]/{}()*+?.\\^$|]/g, '\\$&');
}

/** Finds the text where a word begins with it. Its group also holds what stands before the word. */
export function wordSearchRegExp(text: string): RegExp {
  return new RegExp(`((?:^|\\W)${escapeRegExp(text.trim())})`, 'i');
}

/** "Re:" or "Fwd:" in front of a subject, in place of the one that it already has. */
export function subjectWithPrefix(subject: string, prefix: string): string {
  const present = /^(fwd|re):/i;
  // A function, since "$" means something in a replacement text.
  return present.test(subject) ? subject.replace(present, () => prefix) : `${prefix} ${subject}`;
}

/** What programs and mailing lists put in front of a subject, in any language: "Re:", "Odp:", "回复：", "[choir]". */
const ADDED_IN_FRONT = /^(?: ?(?:\[[^\]]*\]|\p{L}{1,4} ?(?:\[\d+\])? ?[:：]))+/u;

/** The subject of a message when it is a new one in its conversation, and otherwise an empty text. */
export function newSubject(subject: string, subjectOfConversation: string): string {
  const [topic, former] = [subject, subjectOfConversation].map(text =>
    text.replace(/\s+/g, ' ').replace(ADDED_IN_FRONT, '').trim(),
  );
  return topic === former ? '' : subject.trim();
}

/** The beginning of a message, for one line. A new subject may be all that it says. */
export function snippetWithNewSubject(
  snippet: string,
  subject: string,
  subjectOfConversation: string,
): string {
  return [newSubject(subject, subjectOfConversation), snippet].filter(Boolean).join(' – ');
}

/** A colour of its own for a name, the same every time. */
export function hueForString(text: string | null | undefined): number {
  let sum = 0;
  for (let i = 0; i < (text ?? '').length; i++) sum += text!.charCodeAt(i);
  return sum % 360;
}
