import { POPUP_FONT } from '../../../app/src/platform/popup-style';

export const STYLE = `
  :host {
    position: fixed;
    inset: 0;
    display: grid;
    grid-template: 'header header' auto 'places list' 1fr 'footer footer' auto / 190px 1fr;
    background: var(--surface);
    color: var(--text);
    font: ${POPUP_FONT};
    user-select: none;
    cursor: default;
  }
  [hidden] {
    display: none !important;
  }
  .icon {
    flex: none;
    width: 16px;
    height: 16px;
    fill: none;
    stroke: currentColor;
    stroke-width: 1.3;
    stroke-linejoin: round;
    stroke-linecap: round;
  }
  .icon.folder {
    fill: #7f8ce8;
    stroke: none;
  }
  .icon.file {
    color: var(--quiet-text);
  }
  .field {
    padding: 6px 10px;
    border: 0;
    border-radius: 6px;
    box-shadow: inset 0 0 0 1px var(--line);
    background: var(--hover);
    color: var(--text);
    user-select: text;
  }
  .field:focus-visible {
    outline-offset: -2px;
  }
  /* The selected row shows where the keys go. */
  .rows:focus-visible {
    outline: none;
  }

  header {
    grid-area: header;
    display: flex;
    align-items: center;
    gap: 8px;
    padding: 10px 12px;
    border-bottom: 1px solid var(--line);
  }
  .parent {
    min-width: 0;
    padding: 7px 9px;
    display: flex;
  }
  nav {
    flex: 1;
    display: flex;
    align-items: center;
    overflow: hidden;
    white-space: nowrap;
    color: var(--quiet-text);
  }
  nav button,
  aside button,
  .header button {
    border: 0;
    background: none;
    color: inherit;
    border-radius: 6px;
  }
  nav button {
    flex: none;
    padding: 5px 8px;
  }
  nav button:hover,
  aside button:hover {
    background: var(--hover);
  }
  nav [aria-current] {
    color: var(--text);
    font-weight: 600;
  }

  aside {
    grid-area: places;
    padding: 8px;
    overflow: auto;
    border-inline-end: 1px solid var(--line);
  }
  aside button {
    display: flex;
    align-items: center;
    gap: 9px;
    width: 100%;
    padding: 6px 10px;
    text-align: start;
  }
  aside span {
    overflow: hidden;
    text-overflow: ellipsis;
    white-space: nowrap;
  }
  aside [aria-current] {
    background: var(--pressed);
  }

  .list {
    grid-area: list;
    display: flex;
    flex-direction: column;
    min-height: 0;
  }
  .rows {
    flex: 1;
    overflow: auto;
    padding: 0 8px 8px;
  }
  .row {
    display: grid;
    grid-template-columns: 16px 1fr 84px 160px;
    align-items: center;
    gap: 10px;
    height: 30px;
    padding: 0 10px;
    border-radius: 6px;
    /* Folders may hold thousands of files; only those in sight are laid out. */
    content-visibility: auto;
  }
  .rows .row:hover {
    background: var(--hover);
  }
  .row[aria-selected='true'],
  .rows .row[aria-selected='true']:hover {
    background: var(--accent);
    color: var(--accent-text);
  }
  .row[aria-selected='true'] :is(.icon, .size, .modifiedAt) {
    color: inherit;
  }
  .row[aria-selected='true'] .icon.folder {
    fill: currentColor;
  }
  .row span {
    overflow: hidden;
    text-overflow: ellipsis;
    white-space: nowrap;
  }
  .size,
  .modifiedAt {
    color: var(--quiet-text);
    font-variant-numeric: tabular-nums;
  }
  .size {
    text-align: end;
  }
  .header {
    margin: 4px 8px 2px;
    color: var(--quiet-text);
    font-size: 12px;
  }
  .header button {
    padding: 0;
    text-align: start;
  }
  .header .name {
    grid-column: 1 / 3;
  }
  .header .size {
    text-align: end;
  }
  .empty {
    margin: 48px 0;
    text-align: center;
    color: var(--quiet-text);
  }

  footer {
    grid-area: footer;
    padding: 12px;
    border-top: 1px solid var(--line);
  }
  .name-label {
    display: flex;
    align-items: center;
    gap: 10px;
    margin-bottom: 12px;
  }
  .name-label .field {
    flex: 1;
  }
  .actions {
    display: flex;
    align-items: center;
    gap: 8px;
  }
  .hidden-label {
    display: flex;
    align-items: center;
    gap: 7px;
    margin-inline-end: auto;
    color: var(--quiet-text);
  }
`;
