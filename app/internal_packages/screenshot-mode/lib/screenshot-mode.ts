import { Platform } from 'quenby-exports';

const { windowBridge } = Platform;
const STYLE_ID = 'screenshot-mode-styles';

/** Of this window alone. */
let isEnabled = false;
/** What the window would be called. */
let wantedTitle = '';
let setRealTitle: ((title: string) => void) | undefined;

export function toggleScreenshotMode(): void {
  guardTitle();
  switchTo(!isEnabled);
}

/** Leaves the window as if there had never been such a mode. */
export function endScreenshotMode(): void {
  if (!setRealTitle) return;
  switchTo(false);
  windowBridge.setTitle = setRealTitle;
  setRealTitle = undefined;
}

/** Brings a document into line with the window. */
export function applyToDocument(shown: Document): void {
  const present = shown.getElementById(STYLE_ID);
  if (!isEnabled) {
    present?.remove();
  } else if (!present && shown.head) {
    const style = shown.createElement('style');
    style.id = STYLE_ID;
    style.textContent = styles();
    shown.head.append(style);
  }
}

function switchTo(enabled: boolean) {
  isEnabled = enabled;
  windowBridge.setTitle(wantedTitle);
  applyToDocument(document);
  for (const { contentDocument } of document.querySelectorAll('iframe')) {
    if (contentDocument) applyToDocument(contentDocument);
  }
}

/** Subjects are in the titles, whoever sets them. */
function guardTitle() {
  if (setRealTitle) return;
  const setTitle = windowBridge.setTitle;
  setRealTitle = setTitle;
  wantedTitle = document.title;
  windowBridge.setTitle = title => {
    wantedTitle = title;
    setTitle(isEnabled ? 'Quenby' : title);
  };
}

function styles(): string {
  const { resourcePath } = AppEnv.getLoadSettings();
  const folder = `${resourcePath}/internal_packages/screenshot-mode/assets`;
  return AppEnv.themes.cssContentsOfStylesheet(`${folder}/screenshot-mode.css`);
}
