/** Proves that features start as they are on the desktop, and appear with their styles. */
import type { ComponentDescriptor } from '../../src/registries/component-registry';
import { installEnvironment, loadExports, openDatabaseStore } from './foundation';
import { out, prove, wait } from './verdict';
import { requireStyleSheet, sheetRules, showWorkspace } from './workspace';

void prove({ name: 'PKG', record: '__PKG_SPIKE', stackLines: 4 }, async () => {
  await installEnvironment('pkg-spike');
  // Shows every column at once, also without a conversation in focus.
  AppEnv.config.set('core.workspace.mode', 'split');
  const { _webDb } = await openDatabaseStore();
  out('foundation up: AppEnv + Config + DatabaseStore (OPFS, schema created)', 'ok');
  // A missing table would reject here, so any answer shows that the schema is there. A count of 0
  // is fine, as nothing has put mail into this database.
  const [folders] = await _webDb!.all('SELECT COUNT(*) AS n FROM `Folder`');
  out(
    `schema live: SELECT FROM \`Folder\` returned (count=${folders!['n']}), no "no such table"`,
    'ok',
  );
  out(`precompiled app CSS injected and parsed (${await requireStyleSheet()} rules)`, 'ok');

  // The features register their components before the workspace is shown, so that it finds them
  // when it renders.
  await startFeatures();
  const host = await showWorkspace();
  out('SheetContainer rendered', 'ok');
  // Leaves time for what the components render after their first pass, since checkColumns looks at
  // the page a single time.
  await wait(500);
  checkColumns(host);
  return {
    status:
      'PASS — the four core packages (sidebar + thread-list + message-list + composer) activate and render, styled',
    result: {},
  };
});

/**
 * Activates one package after another and looks into the registry after each, so that a failure
 * names the package that caused it.
 */
async function startFeatures(): Promise<void> {
  const { ComponentRegistry, WorkspaceStore } = loadExports();
  const { Location } = WorkspaceStore;
  const rootId = WorkspaceStore.rootSheet()?.id;
  // The lookups below use places from Location. If the root sheet were another one, or had no
  // sidebar, they would fail with far less telling errors.
  if (rootId !== 'Threads' || !Location.RootSidebar) {
    throw new Error(`unexpected root sheet: ${rootId}`);
  }
  out(`WorkspaceStore: real root sheet "${rootId}" with a RootSidebar location`, 'ok');
  // A component without a displayName is listed under the name of its class or function.
  const namesAt = (place: ComponentDescriptor) =>
    ComponentRegistry.findComponentsMatching(place).map(
      component => component.displayName ?? component.name,
    );

  // Place is a key of Location, registered is the component that must be there, and the other two
  // serve the messages. Further components in the same place are allowed: for 'RootSidebar' it is
  // enough that AccountSidebar is among the names.
  const expectAt = (place: string, registered: string, name: string, shownPlace: string) => {
    const names = namesAt({ location: Location[place]! });
    const found = names.join(', ');
    if (!names.includes(registered)) {
      throw new Error(`${name} activate() did not register ${registered} (got: ${found})`);
    }
    out(`${name} activate() ran → ${shownPlace} has [${found}]`, 'ok');
  };

  // activate() is not awaited and the registry is read right after it, so a package has to
  // register its components before activate() returns.
  (await import('../../internal_packages/account-sidebar/lib/main')).activate();
  expectAt('RootSidebar', 'AccountSidebar', 'account-sidebar', 'RootSidebar');
  (await import('../../internal_packages/thread-list/lib/main')).activate();
  expectAt('ThreadList', 'ThreadList', 'thread-list', 'ThreadList location');
  (await import('../../internal_packages/message-list/lib/main')).activate();
  expectAt('MessageList', 'MessageList', 'message-list', 'MessageList location');

  (await import('../../internal_packages/composer/lib/main')).activate();
  // The composer is checked for two things: at least one component with the role Composer, and its
  // button in the toolbar of the sidebar.
  const composers = namesAt({ role: 'Composer' }).length;
  const tools = namesAt({ location: Location.RootSidebar.Toolbar });
  if (composers === 0 || !tools.includes('ComposeButton')) {
    throw new Error(
      `composer activate() did not register as expected (role Composer: ${composers}, RootSidebar.Toolbar: [${tools.join(', ')}])`,
    );
  }
  out(
    "composer activate() ran → role 'Composer' registered + ComposeButton in the sidebar toolbar",
    'ok',
  );
}

/**
 * Goes through sidebar, thread list, message list and compose button, and throws at the first that
 * is missing. For each it wants both the element in the page and the package's styles.
 */
function checkColumns(host: HTMLElement): void {
  const { WorkspaceStore } = loadExports();
  const mode = WorkspaceStore.layoutMode();
  const html = host.innerHTML;
  const has = (className: string) => host.querySelector(`.${className}`) !== null;
  // The first 300 characters are enough to see in an error message what was rendered instead.
  const start = html.slice(0, 300);
  const sidebar = host.querySelector('.account-sidebar');
  const sections = has('account-sidebar-sections');
  out(
    `layoutMode='${mode}', workspace DOM length: ${html.length}, .account-sidebar=${sidebar !== null}, .account-sidebar-sections=${sections}`,
  );
  if (!sidebar || !sections) {
    const facts = `sidebar=${sidebar !== null}, sections=${sections}, html=${start}`;
    throw new Error(`AccountSidebar not in DOM (${facts})`);
  }
  out('the REAL AccountSidebar component mounted inside the real sheet', 'ok');
  // The initial value of flex-direction is row and it is not inherited, so column shows that a
  // style has really reached this element.
  const direction = getComputedStyle(sidebar).flexDirection;
  if (direction !== 'column') {
    throw new Error(
      `account-sidebar package CSS not applied: flex-direction=${direction} (expected column)`,
    );
  }
  out('package stylesheet applies: .account-sidebar computes flex-direction:column', 'ok');

  if (!has('thread-list')) {
    throw new Error(`ThreadList not in DOM (thread-list element missing; html=${start})`);
  }
  expectStyles('thread-list', '.thread-list');
  out('the REAL ThreadList mounted, and its package stylesheet shipped in the app CSS', 'ok');
  // Looks for the column and not for a message, as no conversation is in focus. The split mode set
  // at the start is what shows this column as well.
  if (!has('column-MessageList')) {
    throw new Error(`MessageList column not in DOM (mode=${mode}, html=${start})`);
  }
  expectStyles('message-list', 'message-list');
  out(
    'the REAL MessageList column mounted (split mode), its stylesheet shipped in the app CSS',
    'ok',
  );
  if (!has('item-compose')) {
    throw new Error(`ComposeButton not in DOM (item-compose missing; html=${start})`);
  }
  expectStyles('composer', 'composer');
  out(
    'the REAL ComposeButton mounted in the toolbar, composer stylesheet shipped in the app CSS',
    'ok',
  );
}

function expectStyles(name: string, selector: string): void {
  const isThere = sheetRules().some(
    rule => rule instanceof CSSStyleRule && rule.selectorText.includes(selector),
  );
  if (!isThere) throw new Error(`${name} package stylesheet not found in the injected app CSS`);
}
