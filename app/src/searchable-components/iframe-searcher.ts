import { RealDOMParser } from './real-dom-parser';

/** Shows in the document of a frame where the searched words are. */
export class IFrameSearcher {
  /** @param currentRenderIndex which of the matches in this document the person has reached */
  static highlightSearchInDocument(
    regionId: string,
    searchTerm: string | null,
    root: Element | Document,
    currentRenderIndex: number | null,
  ): void {
    const parser = new RealDOMParser(regionId);
    parser.removeMatchesAndNormalize(root);
    if (!searchTerm || !parser.matchesSearch(root, searchTerm)) return;
    const matches = parser.getElementsWithNewMatchNodes(root, searchTerm, currentRenderIndex);
    parser.highlightSearch(root, matches);
  }

  /** The same matches, of which another one, or none, is the one that the person has reached. */
  static moveCurrentMatch(root: Element | Document, renderIndex: number | null): void {
    root.querySelector('search-match.current-match')?.classList.remove('current-match');
    root
      .querySelector(`search-match[data-render-index="${renderIndex}"]`)
      ?.classList.add('current-match');
  }
}
