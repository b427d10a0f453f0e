/** What windows of one type remember from one time to the next. Whoever needs a key owns it. */
export type SavedWindowState = Record<string, any>;

export function readSavedState(key: string): SavedWindowState {
  const text = localStorage.getItem(key);
  if (!text) return {};
  try {
    return JSON.parse(text) || {};
  } catch (error) {
    console.warn(`Error parsing window state: ${(error as Error).stack}`);
    return {};
  }
}

export function writeSavedState(key: string, state: SavedWindowState): void {
  localStorage.setItem(key, JSON.stringify(state));
}
