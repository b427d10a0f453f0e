import type { Random } from './random';

/** Words that stay the same through one conversation: whoever says {plant} means the same plant. */
export type Words = Map<string, string>;

const PLACEHOLDER = /\{(\w+)\}/g;
const CHOICE = /\[([^[\]]*\|[^[\]]*)\]/g;

/**
 * Makes one version of a text: "[Hi|Hello] {first}" gives "Hello Maya". Choices may lie inside each
 * other; a placeholder takes its word from `words`, or draws one from `vocabulary` and remembers it.
 */
export function say(
  text: string,
  random: Random,
  words: Words,
  vocabulary: Readonly<Record<string, readonly string[]>>,
): string {
  let result = text;
  while (CHOICE.test(result)) {
    result = result.replace(CHOICE, (_whole, options: string) => random.pick(options.split('|')));
  }
  return result.replace(PLACEHOLDER, (whole, name: string) => {
    const known = words.get(name);
    if (known !== undefined) return known;
    // {plant2} is another plant than {plant}.
    const taken = new Set(words.values());
    const options = vocabulary[name.replace(/\d+$/, '')]?.filter(word => !taken.has(word));
    if (!options?.length) throw new Error(`No word for ${whole} in "${text}"`);
    const word = random.pick(options);
    words.set(name, word);
    return word;
  });
}
