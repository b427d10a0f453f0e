import { giveUpPage, prepareToLeave, unloading } from '../src/environment/browser/page-leaving';
import { localized } from '../src/intl';
import { mayDiscardChanges } from '../src/services/discarded-changes';
import { hasUnsavedForm } from '../src/services/unsaved-forms';
import { buildStamp } from '../src/theme-stylesheet';

const POLL_INTERVAL_MS = 10 * 60 * 1000;
/** Also where nothing has the focus: an event's form, and that of a contact. */
const WRITING = '.composer-outer-wrap, .composer-inner-wrap, .fixed-popover, [data-isform]';
const EDITABLE = 'input, textarea, [contenteditable], [contenteditable] *';

let isWatching = false;
let isOutdated = false;

/**
 * Tabs stay open for weeks. When there is a new client, this one makes way for it as soon as nobody looks
 * or writes, and otherwise asks the person.
 */
export function startBuildWatcher(): void {
  if (isWatching || !buildStamp()) return;
  isWatching = true;
  setInterval(() => void check(), POLL_INTERVAL_MS);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) reloadWhenUnattended();
    else void check();
  });
}

async function check() {
  isOutdated ||= ![null, buildStamp()].includes(await deployedBuild());
  if (!isOutdated) return;
  reloadWhenUnattended();
  if (!document.hidden) showNotice();
}

/** Null when nobody can say. */
async function deployedBuild(): Promise<string | null> {
  try {
    const response = await fetch('build.json', { cache: 'no-cache' });
    const { build } = response.ok ? await response.json() : {};
    return typeof build === 'string' ? build : null;
  } catch {
    return null;
  }
}

function reloadWhenUnattended() {
  if (isOutdated && document.hidden && isSafeToReload()) reload();
}

/** Also what has left the person's hands may still be on its way. */
function isSafeToReload(): boolean {
  // Some forms wait out of sight until the person comes back to them.
  if (hasUnsavedForm() || document.querySelector(WRITING)) return false;
  if (document.activeElement?.matches(EDITABLE)) return false;
  return unloading.runUnloadCallbacks();
}

function reload() {
  giveUpPage();
  location.replace(location.pathname + location.search);
}

function showNotice() {
  if (document.querySelector('.quenby-update-notice')) return;
  const notice = document.createElement('div');
  notice.className = 'quenby-update-notice';
  notice.setAttribute('role', 'status');
  const button = document.createElement('button');
  button.className = 'btn';
  button.textContent = localized('Reload');
  button.addEventListener('click', async () => {
    // Messages are saved. An event's form would go with the page.
    if (hasUnsavedForm() && !(await mayDiscardChanges())) return;
    await prepareToLeave();
    reload();
  });
  notice.append(localized('A new version of Quenby is available.'), button);
  document.body.append(notice);
}
