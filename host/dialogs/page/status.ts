/*
 * Covers the whole window with a line of text above a moving bar, inside a popup host that is
 * added to the page's body.
 */
import { element } from '../../../app/src/platform/dom-element';
import { POPUP_FONT, createPopupHost } from '../../../app/src/platform/popup-style';

/** Tells of work under way, with a bar that shows only that it goes on. */
export function showStatus(text: string) {
  const { element: popup, root } = createPopupHost('quenby-status', STYLE);
  // A progress element without a value is indeterminate, so no share of the work needs to be
  // known.
  root.append(element('p', { dir: 'auto' }, text), element('progress'));
  document.body.append(popup);
}

const STYLE = `
  :host {
    position: fixed;
    inset: 0;
    display: flex;
    flex-direction: column;
    justify-content: center;
    gap: 10px;
    padding: 0 18px;
    background: var(--surface);
    color: var(--text);
    font: ${POPUP_FONT};
    cursor: default;
  }
  p {
    margin: 0;
  }
  progress {
    width: 100%;
    height: 6px;
    accent-color: var(--accent);
  }
`;
