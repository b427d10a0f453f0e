/** Shows in a message where the searched words are. Nobody can search a conversation yet. */
export class IFrameSearcher {
  static highlightSearchInDocument(
    _regionId: string,
    _searchTerm: string | null,
    _target: Node,
    _currentRenderIndex: number | null,
  ): void {}
}
