import { readable, rulesIn, statementsOf, type Statement } from './style-statements';

/** Perhaps with what counts where the name is unknown, such as `rgb(1, 2, 3)`. */
const USE = /var\(\s*(--[-\w]+)\s*(?:,((?:[^()]|\([^()]*\))*))?\)/gi;
const NAMED = /^\s*(--[-\w]+)\s*:([^]*?)(?:!\s*important\s*)?$/i;

/** Within a rule, and not in the name of a class. */
const NAMES_VALUE = /(?<![-\w.])--[-\w]+\s*:/;

const OF_PAGE = /(?:^|,)\s*(?:\*|:root|html|body)\s*(?:,|$)/i;

const MOST_IN_EACH_OTHER = 5;
/** Ten times what a newsletter needs. Names that hold others twice, and these others twice, would never end. */
const MOST_LETTERS = 200_000;

export const isForLook = (media: string) => /prefers-color-scheme/i.test(media);

type Values = Map<string, string>;

/**
 * What newer mail says once, by names of its own: `--brand: #a00`. They could keep the browser busy for ever, so each use
 * gets the value before anybody looks at the style.
 */
export class NamedValues {
  /** Whether dark windows have others. An element's own style could not follow. */
  readonly dependOnLook: boolean = false;
  private readonly ofPage: Values = new Map();
  private readonly ofParts: Values = new Map();
  /** Of the elements so far, from above. */
  private readonly ofElements: Values = new Map();
  private letters = MOST_LETTERS;

  constructor(page: ParentNode) {
    for (const element of page.querySelectorAll('style, [style-unread*="--"]')) {
      keepFirst(this.ofParts, readable(element.getAttribute('style-unread') ?? ''));
      if (element.localName !== 'style' || !element.textContent.includes('--')) continue;
      const media = element.getAttribute('media-unread') ?? '';
      for (const { text, block = '' } of rulesIn(readable(element.textContent))) {
        if (!isForLook(media + text))
          keepFirst(OF_PAGE.test(text) ? this.ofPage : this.ofParts, block);
        else if (NAMES_VALUE.test(block)) this.dependOnLook = true;
      }
    }
  }

  /** The statements of one block, without names. */
  readIn(statements: readonly Statement[], isOfElement: boolean): Statement[] {
    const own = isOfElement ? this.ofElements : new Map<string, string>();
    for (const [name, value] of valuesIn(statements)) own.set(name, value);
    return statements.map(statement => ({ ...statement, text: this.read(statement.text, own) }));
  }

  private read(text: string, own: Values): string {
    const valueOf = (use: string, name: string, otherwise?: string) => {
      const near = own.get(name) ?? this.ofElements.get(name) ?? this.ofPage.get(name);
      const value = near ?? otherwise ?? this.ofParts.get(name);
      if (value === undefined || value.length > this.letters) return use;
      this.letters -= value.length;
      return value;
    };
    let read = text;
    for (let depth = 0; depth < MOST_IN_EACH_OTHER && /var\(/i.test(read); depth++)
      read = read.replace(USE, valueOf);
    return read;
  }
}

function keepFirst(values: Values, css: string): void {
  for (const [name, value] of valuesIn(statementsOf(css)))
    if (!values.has(name)) values.set(name, value);
}

function valuesIn(statements: readonly Statement[]): [name: string, value: string][] {
  return statements.flatMap(({ text }) => {
    const [, name, value = ''] = NAMED.exec(text) ?? [];
    return name ? [[name, value.trim()]] : [];
  });
}
