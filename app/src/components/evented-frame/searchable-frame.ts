import { generateTempId } from '../../flux/models/utils/temporary-ids';
import { SearchableComponentStore } from '../../flux/stores/searchable-component-store';
import { IFrameSearcher } from '../../searchable-components/iframe-searcher';
import { leaveTurn, takeTurn } from './turns';

/** Lets a frame take part when the person searches the conversation. */
export class SearchableFrame {
  private readonly regionId = generateTempId();
  private readonly stopListening: () => void;
  /** What is marked in the present document. */
  private shownTerm: string | null = null;
  private shownIndex: number | null = null;
  private completeText = () => {};

  constructor(private readonly frame: HTMLIFrameElement) {
    this.stopListening = SearchableComponentStore.listen(() => this.follow());
    this.register();
  }

  /** To be called when the frame may show something else. */
  register(): void {
    SearchableComponentStore.registerSearchRegion(this.regionId, this.frame);
  }

  /** @param completeText called before marks part the text, in which links are still being made */
  didReplaceDocument(completeText: () => void): void {
    this.completeText = completeText;
    this.shownTerm = null;
    if (SearchableComponentStore.searchTerm !== null) takeTurn(this.markTerm);
  }

  dispose(): void {
    leaveTurn(this.markTerm);
    this.stopListening();
    SearchableComponentStore.unregisterSearchRegion(this.regionId);
  }

  private follow(): void {
    if (SearchableComponentStore.searchTerm === this.shownTerm) this.markCurrent();
    else if (isInView(this.frame)) this.markTerm();
    else takeTurn(this.markTerm);
  }

  private readonly markTerm = () => {
    const text = this.searchedText();
    if (!text) return;
    this.shownTerm = SearchableComponentStore.searchTerm;
    this.shownIndex = SearchableComponentStore.getCurrentRegionIndex(this.regionId);
    if (this.shownTerm) this.completeText();
    IFrameSearcher.highlightSearchInDocument(this.regionId, this.shownTerm, text, this.shownIndex);
    this.register();
  };

  private markCurrent(): void {
    const index = SearchableComponentStore.getCurrentRegionIndex(this.regionId);
    const text = this.searchedText();
    if (index === this.shownIndex || !text) return;
    this.shownIndex = index;
    IFrameSearcher.moveCurrentMatch(text, index);
  }

  private searchedText(): Element | Document | null {
    const { contentDocument } = this.frame;
    return contentDocument?.body ?? contentDocument;
  }
}

function isInView(frame: HTMLIFrameElement): boolean {
  const { top, bottom } = frame.getBoundingClientRect();
  return bottom > 0 && top < innerHeight;
}
