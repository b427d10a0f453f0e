import { DOMUtils } from '../dom-utils';
import { zoomOfPage } from '../platform/page-zoom';
import { MAX_MATCHES } from './search-constants';

/** A marked match and where it is drawn, in pixels. */
export interface MatchPlace {
  readonly node: Element;
  /** From the top of all that scrolls with it, else from the top of the window. */
  readonly top: number;
  readonly left: number;
  readonly height: number;
}

export interface MatchPlaces {
  /** In reading order. */
  readonly matches: readonly MatchPlace[];
  /** The scrolling element around everything that was searched. */
  readonly scrollAncestor: Element | null;
}

/** @param regions frames, and elements of the window itself, by the id that their matches carry */
export function findMatchPlaces(regions: ReadonlyMap<string, Element>): MatchPlaces {
  const zoom = zoomOfPage();
  const searched: Element[] = [];
  const matches: MatchPlace[] = [];
  for (const [regionId, region] of regions) {
    if (matches.length === MAX_MATCHES) break;
    const frame = region.nodeName === 'IFRAME' ? (region as HTMLIFrameElement) : null;
    const offset = frame?.getBoundingClientRect();
    if (frame) searched.push(frame);
    const marked = (frame ? frame.contentDocument : region)?.querySelectorAll(
      `[data-region-id="${regionId}"]`,
    );
    for (const node of marked ?? []) {
      if (matches.length === MAX_MATCHES) break;
      if (!DOMUtils.nodeIsLikelyVisible(node)) continue;
      if (!frame) searched.push(node);
      const { top, left, height } = node.getBoundingClientRect();
      // A frame's document knows nothing of the zoom around it.
      matches.push(
        offset
          ? { node, top: top + offset.top / zoom, left: left + offset.left / zoom, height }
          : { node, top: top / zoom, left: left / zoom, height: height / zoom },
      );
    }
  }
  matches.sort((one, other) => order(one) - order(other));
  const scrollAncestor = scrollingAround(searched);
  if (!scrollAncestor) return { matches, scrollAncestor };
  const contentTop = scrollAncestor.getBoundingClientRect().top / zoom - scrollAncestor.scrollTop;
  return {
    matches: matches.map(match => ({ ...match, top: match.top - contentTop })),
    scrollAncestor,
  };
}

const SCROLLING = '.scroll-region-content';

/** By line, and from left to right within a line. */
const order = ({ top, left }: MatchPlace) => top + left / 1000;

function scrollingAround(nodes: readonly Element[]): Element | null {
  let region = nodes[0]?.closest(SCROLLING) ?? null;
  while (region && !nodes.every(node => region!.contains(node))) {
    region = region.parentElement!.closest(SCROLLING);
  }
  return region;
}
