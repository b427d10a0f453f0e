import { generateTempId } from '../../flux/models/utils/temporary-ids';
import { SearchableComponentStore } from '../../global/missing-stores';
import { IFrameSearcher } from '../../searchable-components/iframe-searcher';

/** Lets a frame take part when the person searches the conversation. */
export class SearchableFrame {
  private readonly regionId = generateTempId();
  private readonly stopListening: () => void;
  private shownTerm?: string | null;
  private shownIndex?: number | null;

  constructor(private readonly frame: HTMLIFrameElement) {
    this.stopListening = SearchableComponentStore.listen(() => this.highlight());
    this.register();
  }

  /** To be called when the frame may show something else. */
  register(): void {
    SearchableComponentStore.registerSearchRegion(this.regionId, this.frame);
  }

  dispose(): void {
    this.stopListening();
    SearchableComponentStore.unregisterSearchRegion(this.regionId);
  }

  private highlight(): void {
    const document = this.frame.contentDocument;
    if (!document) return;
    const index = SearchableComponentStore.getCurrentRegionIndex(this.regionId);
    const { searchTerm } = SearchableComponentStore.getCurrentSearchData();
    if (index !== this.shownIndex || searchTerm !== this.shownTerm) {
      const target = document.body ?? document;
      IFrameSearcher.highlightSearchInDocument(this.regionId, searchTerm, target, index);
    }
    this.shownIndex = index;
    this.shownTerm = searchTerm;
  }
}
