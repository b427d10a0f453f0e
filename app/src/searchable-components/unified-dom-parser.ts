import { escapeRegExp } from '../flux/models/utils/text-patterns';
import { plainLetter } from '../utils/searched-text';
import { CHAR_THRESHOLD, MAX_MATCHES } from './search-constants';

/** From the first character to the one after the last. */
export type Span = readonly [start: number, end: number];

/** A text with its place in the run that it is read in. */
export interface TextOfRun<Node> {
  readonly node: Node;
  readonly start: number;
}

/** Texts that follow each other, in which a match may go from one into the next. */
export type TextRun<Node> = readonly TextOfRun<Node>[];

/** What takes the place of a text: its parts in order, with the matches marked. */
export interface Replacement<Node, Match> {
  readonly node: Node;
  readonly pieces: readonly (string | Match)[];
}

export interface FoundMatch {
  readonly text: string;
  /** Counted from 0 in the whole region. */
  readonly renderIndex: number;
  /** Whether the person has reached this one. */
  readonly isCurrent: boolean;
}

export type Replacements<Key, Node, Match> = ReadonlyMap<Key, readonly Replacement<Node, Match>[]>;

/**
 * Finds a term in a tree of texts and marks it there, in live documents as in what components give
 * back. Made for one region and one pass, since it numbers the matches.
 */
export abstract class UnifiedDOMParser<Root, Node, Match, Key> {
  private matchRenderIndex = 0;

  constructor(protected readonly regionId: string) {}

  /** The texts in their order, and whatever divides them. */
  protected abstract getWalker(root: Root): Iterable<Node>;
  protected abstract isTextNode(node: Node): boolean;
  protected abstract textNodeLength(text: Node): number;
  protected abstract textNodeContents(text: Node): string;
  protected abstract looksLikeBlockElement(node: Node): boolean;
  protected abstract createMatchNode(match: FoundMatch, replaced: Node): Match;
  /** What the text is found by when it is to be replaced. */
  protected abstract textNodeKey(text: Node): Key;
  /** Takes away the marks of an earlier pass, and joins the texts that they had parted. */
  abstract removeMatchesAndNormalize(root: Root): Root;
  abstract highlightSearch(root: Root, replacements: Replacements<Key, Node, Match>): Root;

  matchesSearch(root: Root, term: string | null | undefined): boolean {
    if (!term || term.trim().length < CHAR_THRESHOLD) return false;
    return this.buildNormalizedText(root).some(
      run => this.matchesFromFullString(run, term).length > 0,
    );
  }

  buildNormalizedText(root: Root): TextRun<Node>[] {
    const runs: TextOfRun<Node>[][] = [[]];
    let length = 0;
    for (const node of this.getWalker(root)) {
      if (this.isTextNode(node)) {
        runs.at(-1)!.push({ node, start: length });
        length += this.textNodeLength(node);
      } else if (this.looksLikeBlockElement(node)) {
        runs.push([]);
        length = 0;
      }
    }
    return runs.filter(run => run.length > 0);
  }

  /** Between slashes, the term is an expression. Null for one that means nothing. */
  searchRE(term: string): RegExp | null {
    try {
      return new RegExp(expressionIn(term) ?? escapeRegExp(withPlainLetters(term)), 'gi');
    } catch {
      return null;
    }
  }

  matchesFromFullString(run: TextRun<Node>, term: string): Span[] {
    const pattern = this.searchRE(term);
    const matches: Span[] = [];
    if (!pattern) return matches;
    const wholeText = run.map(({ node }) => this.textNodeContents(node)).join('');
    const searched = expressionIn(term) === null ? withPlainLetters(wholeText) : wholeText;
    for (const { 0: text, index } of searched.matchAll(pattern)) {
      // An expression that is content with nothing finds it everywhere.
      if (!text || matches.length > MAX_MATCHES) break;
      matches.push([index, index + text.length]);
    }
    return matches;
  }

  /** The parts of the run's matches that lie in this text, counted from its own beginning. */
  slicePointsForMatches({ node, start }: TextOfRun<Node>, matches: readonly Span[]): Span[] {
    const length = this.textNodeLength(node);
    const slices: Span[] = [];
    for (const [matchStart, matchEnd] of matches) {
      if (matchStart >= start + length) break;
      if (matchEnd <= start) continue;
      slices.push([Math.max(matchStart - start, 0), Math.min(matchEnd - start, length)]);
    }
    return slices;
  }

  slicedTextElement(
    node: Node,
    slices: readonly Span[],
    currentRenderIndex: number | null | undefined,
  ): Replacement<Node, Match> {
    const text = this.textNodeContents(node);
    const pieces: (string | Match)[] = [];
    let position = 0;
    for (const [start, end] of slices) {
      if (start > position) pieces.push(text.slice(position, start));
      const renderIndex = this.matchRenderIndex++;
      const isCurrent = renderIndex === currentRenderIndex;
      const match = { text: text.slice(start, end), renderIndex, isCurrent };
      pieces.push(this.createMatchNode(match, node));
      position = end;
    }
    pieces.push(text.slice(position));
    return { node, pieces };
  }

  getElementsWithNewMatchNodes(
    root: Root,
    term: string,
    currentRenderIndex: number | null | undefined,
  ): Replacements<Key, Node, Match> {
    const replacements = new Map<Key, Replacement<Node, Match>[]>();
    for (const run of this.buildNormalizedText(root)) {
      const matches = this.matchesFromFullString(run, term);
      for (const text of run) {
        // Otherwise all matches would be looked at for each of thousands of texts.
        while (matches[0] && matches[0][1] <= text.start) matches.shift();
        const slices = this.slicePointsForMatches(text, matches);
        if (slices.length === 0) continue;
        const key = this.textNodeKey(text.node);
        const replacement = this.slicedTextElement(text.node, slices, currentRenderIndex);
        replacements.set(key, [...(replacements.get(key) ?? []), replacement]);
      }
    }
    return replacements;
  }
}

function expressionIn(term: string): string | null {
  const end = term.startsWith('/') ? term.lastIndexOf('/') : 0;
  return end > 1 ? term.slice(1, end) : null;
}

/** Whoever has found a conversation by "отчет" looks for the same in it. Each letter keeps its place. */
function withPlainLetters(text: string): string {
  return text.replace(/[\u0080-\uffff]/g, plainLetter);
}
