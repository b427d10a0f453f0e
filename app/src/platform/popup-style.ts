import { isPageDark } from './page-appearance';

/**
 * What all our boxes and menus share. They live in shadow trees: a theme made for the client's own
 * views cannot make them illegible. The colours are those of its light and its dark theme.
 */
const SHARED_STYLE = `
  :host {
    --surface: #ffffff;
    --text: #26241f;
    --quiet-text: #66635d;
    --line: #26241f24;
    --hover: #26241f0d;
    --pressed: #26241f1a;
    --accent: #4f5fd8;
    --accent-hover: #3a4cd3;
    --accent-text: #ffffff;
    --shadow: 0 0 0 1px #26241f17, 0 4px 10px #1a171212, 0 12px 32px #1a171224;
    --edge: none;
    color-scheme: light;
  }
  :host([data-dark]) {
    --surface: #2a2c33;
    --text: #e5e6ea;
    --quiet-text: #a9aab0;
    --line: #e5e6ea29;
    --hover: #e5e6ea12;
    --pressed: #e5e6ea21;
    --accent: #8b98ff;
    --accent-hover: #a5afff;
    --accent-text: #14151c;
    --shadow: 0 0 0 1px #e5e6ea21, 0 12px 32px #0000006b;
    color-scheme: dark;
  }
  /* The system takes away all shadows there, for contrast. */
  @media (forced-colors: active) {
    :host {
      --edge: 1px solid;
    }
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
    border: var(--edge);
    border-radius: 6px;
    box-shadow: inset 0 0 0 1px var(--line);
    background: var(--hover);
    color: var(--text);
    font-weight: 500;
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
    background: var(--accent-hover);
  }
  .button:disabled {
    opacity: 0.45;
  }
  :focus-visible {
    outline: 2px solid var(--accent);
    outline-offset: 2px;
  }
`;

/** The client's own font, where its page is loaded, and else the desktop's. */
export const POPUP_FONT = `13.5px/1.45 'Inter Variable', system-ui, sans-serif`;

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

/** Whether lines begin at the right there. Only for what is in the page. */
export const beginsAtRight = (element: Element): boolean =>
  getComputedStyle(element).direction === 'rtl';
