/** What the icon set lacks, on its grid of 24 units and in its manner. */
const panes = inner => `<rect x="2.5" y="4" width="19" height="16" rx="2"/>${inner}`;

export const ownShapes = {
  nothing: '',
  checkbox: '<rect x="3" y="3" width="18" height="18" rx="4"/>',
  'panes-list': panes('<path d="M8 4v16M11.5 8.5h7M11.5 12h7M11.5 15.5h7"/>'),
  'panes-split': panes('<path d="M7 4v16M13 4v16M16 8.5h2.5M16 12h2.5"/>'),
  'panes-split-vertical': panes('<path d="M8 4v16M8 11h13.5M11.5 7.5h7M11.5 15h7"/>'),
  /** Leads from a popover to what it belongs to. Drawn in its own size. */
  pointer:
    '<path fill="#000" stroke="none" d="M0 0h45c-5 0-8.500 2.200-11.500 5.800L25.500 16.700c-1.700 2.200-4.300 2.200-6 0L11.500 5.800C8.500 2.200 5 0 0 0z"/>',
};
