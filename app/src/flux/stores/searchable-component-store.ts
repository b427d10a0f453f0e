import type { ScrollbarTick } from '../../components/scrollbar-ticks';
import { QuenbyStore } from '../../global/quenby-store';
import {
  findMatchPlaces,
  type MatchPlace,
  type MatchPlaces,
} from '../../searchable-components/match-places';
import { CHAR_THRESHOLD } from '../../searchable-components/search-constants';
import { debounced } from '../../utils/debounce';
import { Actions } from '../actions';
import { FocusedContentStore } from './focused-content-store';

/** After each letter, all regions register once more. */
const REGISTRATIONS_PAUSE_MS = 33;
/** With hundreds of regions that takes a while, in which the first matches can be counted already. */
const LONGEST_WAIT_MS = 150;

const NOTHING_FOUND: MatchPlaces = { matches: [], scrollAncestor: null };

export interface SearchData {
  readonly searchTerm: string | null;
  readonly globalIndex: number | null;
  readonly resultsLength: number;
}

/**
 * The search within the open conversation. Each region of it marks the term by itself; this store
 * counts the marks in their order, and knows which of them the person has reached.
 */
class SearchableComponentStoreClass extends QuenbyStore {
  /** As typed. Null while nobody searches. */
  searchTerm: string | null = null;
  /** Frames, and elements of the window itself, by the id that their marks carry. */
  readonly searchRegions = new Map<string, Element>();
  matches: readonly MatchPlace[] = [];
  /** Of the current match. */
  globalIndex: number | null = null;
  scrollAncestor: Element | null = null;
  private threadId = FocusedContentStore.focusedId('thread');
  /** Where this search has left the view; null before it has found anything. */
  private scrolledTo: number | null = null;

  constructor() {
    super();
    this.listenTo(FocusedContentStore, this.focusChanged);
    this.listenTo(Actions.findInThread, this.find);
    this.listenTo(Actions.nextSearchResult, () => this._moveGlobalIndexBy(1));
    this.listenTo(Actions.previousSearchResult, () => this._moveGlobalIndexBy(-1));
  }

  get currentMatch(): MatchPlace | null {
    return this.globalIndex === null ? null : this.matches[this.globalIndex]!;
  }

  getCurrentSearchData(): SearchData {
    const { searchTerm, globalIndex, matches } = this;
    return { searchTerm, globalIndex, resultsLength: matches.length };
  }

  /** The number that the current match has in this region; null when it lies in another. */
  getCurrentRegionIndex(regionId: string): number | null {
    const node = this.currentMatch?.node;
    if (node?.getAttribute('data-region-id') !== regionId) return null;
    return Number(node.getAttribute('data-render-index'));
  }

  /** To be called again whenever the region may show something else. */
  registerSearchRegion(regionId: string, region: Element): void {
    this.searchRegions.set(regionId, region);
    this.recalculateSoon();
  }

  unregisterSearchRegion(regionId: string): void {
    this.searchRegions.delete(regionId);
    this.recalculateSoon();
  }

  scrollbarTicks(): ScrollbarTick[] {
    const height = this.scrollAncestor?.scrollHeight;
    if (!height) return [];
    return this.matches.map(({ top }, index) => {
      const percent = top / height;
      return index === this.globalIndex ? { percent, className: 'match' } : percent;
    });
  }

  private focusChanged(): void {
    const threadId = FocusedContentStore.focusedId('thread');
    if (threadId === this.threadId) return;
    this.threadId = threadId;
    this.find(null);
  }

  private find(term: string | null = null): void {
    if (term === this.searchTerm) return;
    this.searchTerm = term;
    this.scrolledTo = null;
    this.trigger();
    this.recalculateSoon();
  }

  private readonly recalculateSoon = debounced(
    REGISTRATIONS_PAUSE_MS,
    () => this._recalculateMatches(),
    LONGEST_WAIT_MS,
  );

  private _recalculateMatches(): void {
    const hadMatches = this.matches.length > 0;
    const isSearching = (this.searchTerm ?? '').length >= CHAR_THRESHOLD;
    const found = isSearching ? findMatchPlaces(this.searchRegions) : NOTHING_FOUND;
    this.matches = found.matches;
    this.scrollAncestor = found.scrollAncestor;
    const last = this.matches.length - 1;
    this.globalIndex = last === -1 ? null : Math.min(this.globalIndex ?? 0, last);
    if (!hadMatches && last === -1) return;

    // Whoever has scrolled away meanwhile does not want to be taken back by a picture that arrives.
    const { scrolledTo, scrollAncestor } = this;
    if (scrolledTo === null || scrolledTo === scrollAncestor?.scrollTop) this._scrollIntoView();
    this.trigger();
  }

  private _moveGlobalIndexBy(amount: 1 | -1): void {
    const { length } = this.matches;
    if (length === 0) return;
    this.globalIndex = (this.globalIndex! + amount + length) % length;
    this._scrollIntoView();
    this.trigger();
  }

  private _scrollIntoView(): void {
    const { currentMatch, scrollAncestor } = this;
    if (!currentMatch || !scrollAncestor) return;
    const { clientHeight } = scrollAncestor;
    const middle = currentMatch.top + currentMatch.height / 2;
    const above = middle - scrollAncestor.scrollTop;
    if (above < 0 || above > clientHeight) scrollAncestor.scrollTop = middle - clientHeight / 2;
    this.scrolledTo = scrollAncestor.scrollTop;
  }
}

export const SearchableComponentStore = new SearchableComponentStoreClass();
