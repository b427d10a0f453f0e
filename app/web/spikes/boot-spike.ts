/** Proves that the workspace shows a component where a feature has registered it. */
import { createElement } from 'react';
import { installEnvironment, loadExports, openDatabaseStore } from './foundation';
import { out, prove, wait } from './verdict';
import { requireStyleSheet, showWorkspace } from './workspace';

/**
 * The probe renders under this id and the check looks it up again, so both must use the same one.
 */
const ID = 'workspace-threadlist-ok';

function BootProbe() {
  return createElement('div', { id: ID }, 'A component rendered inside the real sheet');
}
BootProbe.displayName = 'BootProbe';

void prove({ name: 'BOOT', record: '__BOOT_SPIKE', stackLines: 3 }, async () => {
  await installEnvironment('boot-spike');
  await openDatabaseStore();
  out('foundation up: AppEnv + Config + DatabaseStore (OPFS)', 'ok');
  out(`precompiled app CSS injected and parsed (${await requireStyleSheet()} rules)`, 'ok');

  const { ComponentRegistry, WorkspaceStore } = loadExports();
  const rootId = WorkspaceStore.rootSheet()?.id;
  const location = WorkspaceStore.Location.ThreadList;
  // A missing location has to stop the run here, or the probe would be registered nowhere and the
  // failure would show only later, as a component absent from the page.
  if (rootId !== 'Threads' || !location) throw new Error(`unexpected root sheet: ${rootId}`);
  out(`WorkspaceStore: real root sheet "${rootId}" with a ThreadList location`, 'ok');
  ComponentRegistry.register(BootProbe, { location });
  out('registered a component into the real Location.ThreadList', 'ok');

  const host = await showWorkspace();
  out('SheetContainer rendered', 'ok');
  // The page is looked at only once below, so rendering gets this long to settle first.
  await wait(400);
  const mode = WorkspaceStore.layoutMode();
  // Both facts go into the error further down. With a match but no element, the registry knows the
  // probe and the rendering is at fault; with 0 matches, the registration does not fit this
  // location and mode.
  const matches = ComponentRegistry.findComponentsMatching({ location, mode }).length;
  const html = host.innerHTML;
  out(
    `layoutMode='${mode}', registry matches for ThreadList: ${matches}, workspace DOM length: ${html.length}`,
  );
  const shown = document.getElementById(ID);
  if (!shown) {
    const facts = `mode=${mode}, matches=${matches}, html=${html.slice(0, 200)}`;
    throw new Error(`injected component not in DOM (${facts})`);
  }
  out(`the injected component is in the live DOM ("${shown.textContent}")`, 'ok');
  // An element without any styles computes to `visible`, so `hidden` shows that the injected rules
  // really reach the host.
  const overflow = getComputedStyle(host).overflowX;
  if (overflow !== 'hidden') {
    throw new Error(`workspace not styled: overflow=${overflow} (expected hidden)`);
  }
  out('shell is styled: quenby-workspace computes overflow:hidden', 'ok');
  return {
    status: 'PASS — the real WorkspaceStore + SheetContainer boot AND render styled in a browser',
    result: {},
  };
});
