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

/** A colour of its own for a name, the same every time. */
export function hueForString(text: string | null | undefined): number {
  let sum = 0;
  for (let i = 0; i < (text ?? '').length; i++) sum += text!.charCodeAt(i);
  return sum % 360;
}
