/** What the icon set lacks, on its grid of 24 units and in its manner. */
const panes = inner => `<rect x="2.5" y="4" width="19" height="16" rx="2"/>${inner}`;

/** A place for a graph, with columns of these heights. In its own size. */
const graph = (left, heights) => {
  const columns = heights.map((height, index) => {
    const place = `x="${left + 14 + index * 12}" y="${84 - height}"`;
    return `<rect ${place} width="7" height="${height}" rx="2"/>`;
  });
  const frame = `<rect x="${left + 1}" y="1" width="104" height="118" rx="9" fill="none" stroke="#000" stroke-width="2"/>`;
  return `${frame}${columns.join('')}<rect x="${left + 14}" y="98" width="52" height="7" rx="3.5"/>`;
};

export const ownShapes = {
  nothing: '',
  checkbox: '<rect x="3" y="3" width="18" height="18" rx="4"/>',
  /** For languages that run from right to left. */
  'list-ordered-from-right':
    '<path d="M3 5h10M3 12h10M3 19h10M17.500 4H19v5M17.500 9h3M17.300 16c.4-1 3-1.200 3 .4 0 1.300-3 2-3 3.600h3.200"/>',
  'panes-list': panes('<path d="M8 4v16M11.5 8.5h7M11.5 12h7M11.5 15.5h7"/>'),
  'panes-split': panes('<path d="M7 4v16M13 4v16M16 8.5h2.5M16 12h2.5"/>'),
  'panes-split-vertical': panes('<path d="M8 4v16M8 11h13.5M11.5 7.5h7M11.5 15h7"/>'),
  'empty-figures': `<g fill="#000" stroke="none">${[
    graph(0, [14, 26, 20, 38, 30, 52, 44]),
    graph(127, [30, 22, 36, 28, 18, 34, 40]),
    graph(254, [8, 18, 40, 56, 46, 28, 12]),
  ].join('')}</g>`,
  /** Leads from a popover to what it belongs to. Drawn in its own size. */
  pointer:
    '<path fill="#000" stroke="none" d="M0 0h45c-5 0-8.500 2.200-11.500 5.800L25.500 16.700c-1.700 2.200-4.300 2.200-6 0L11.500 5.800C8.500 2.200 5 0 0 0z"/>',
};
