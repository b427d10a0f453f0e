import { isPageDark } from './page-appearance';

/**
 * What all our boxes and menus share. They live in shadow trees: a theme made for the client's own
 * views cannot make them illegible.
 */
const SHARED_STYLE = `
  :host {
    --surface: #ffffff;
    --text: #1f2329;
    --quiet-text: #5d6570;
    --line: #00000021;
    --hover: #0000000d;
    --pressed: #0000001a;
    --accent: #2b6bd8;
    --accent-text: #ffffff;
    --shadow: 0 0 0 1px #0000001f, 0 12px 40px #00000038;
    color-scheme: light;
  }
  :host([data-dark]) {
    --surface: #2a2c31;
    --text: #e9eaec;
    --quiet-text: #a8acb4;
    --line: #ffffff24;
    --hover: #ffffff14;
    --pressed: #ffffff26;
    --accent: #3f7de0;
    --accent-text: #ffffff;
    --shadow: 0 0 0 1px #ffffff24, 0 12px 40px #00000080;
    color-scheme: dark;
  }
  * {
    box-sizing: border-box;
  }
  button,
  input,
  select {
    font: inherit;
  }
  .button {
    min-width: 84px;
    padding: 6px 14px;
    border: 0;
    border-radius: 6px;
    box-shadow: inset 0 0 0 1px var(--line);
    background: var(--hover);
    color: var(--text);
  }
  .button:hover {
    background: var(--pressed);
  }
  .button.default {
    background: var(--accent);
    color: var(--accent-text);
    box-shadow: none;
  }
  .button.default:hover {
    filter: brightness(1.08);
  }
  .button:disabled {
    opacity: 0.45;
  }
  :focus-visible {
    outline: 2px solid var(--accent);
    outline-offset: 2px;
  }
`;

/** The desktop's own interface font, at the size that desktops use for it. */
export const POPUP_FONT = '13px/1.45 system-ui, sans-serif';

/** A fresh element for a box or menu, and the tree to build it in. Nothing is in the page yet. */
export function createPopupHost(name: string, style: string): PopupHost {
  const element = document.createElement(name);
  element.toggleAttribute('data-dark', isPageDark());
  const root = element.attachShadow({ mode: 'open' });
  root.adoptedStyleSheets = [SHARED_STYLE, style].map(text => {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(text);
    return sheet;
  });
  return { element, root };
}

export interface PopupHost {
  readonly element: HTMLElement;
  readonly root: ShadowRoot;
}
