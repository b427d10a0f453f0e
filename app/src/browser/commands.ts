import { join } from 'node:path';
import { SUPPORT_ADDRESS } from '../config/service-addresses';
import { localized } from '../intl';
import { safeShell } from '../platform/safe-shell';
import type { HelpPage } from '../services/help-pages';
import type { HostDialogs } from '../../../host/contract';
import type { Application } from './application';
import { Quitting } from './quitting';
import { CALENDAR_WINDOW, CONTACTS_WINDOW, ONBOARDING_WINDOW, TASKS_WINDOW } from './window-kinds';

interface AddAccountRequest {
  readonly existingAccountJSON?: { readonly settings?: Record<string, unknown> };
  readonly o365SharedMailbox?: boolean;
}

/** What the main process does for menus, keys and pages. */
export function installCommands(application: Application) {
  const { host, windowManager, autoUpdateManager, options } = application;
  const shell = safeShell(host.shell);
  const quitting = new Quitting(application);
  const openPage = (name: string) => {
    void shell.openPath(join(options.resourcePath, 'static', `${name}.html`));
  };
  const openHelp = (page: HelpPage) => openPage(`help/${page}`);
  const openSetup = (title: string, windowProps: Record<string, unknown>) => {
    const window = windowManager.get(ONBOARDING_WINDOW);
    window?.show();
    window?.focus();
    if (!window) windowManager.ensureWindow(ONBOARDING_WINDOW, { title, windowProps });
  };

  const commands: Record<string, (argument?: any) => void> = {
    'application:quit': () => quitting.begin(),
    'application:reset-database': request => void application.resetDatabase(request),
    'application:reset-accounts-and-settings': () => application.resetAccountsAndSettings(),
    'application:show-main-window': () => application.ensureWindowsForTokenState(),
    'application:new-message': (headerMessageId?: string) =>
      application.tellMainWindow('new-message', headerMessageId),
    'application:open-preferences': () => application.tellMainWindow('open-preferences'),
    'application:show-calendar'() {
      windowManager.ensureWindow(CALENDAR_WINDOW);
      application.tellMainWindow('run-calendar-sync');
    },
    'application:sync-calendars': () => application.tellMainWindow('run-calendar-sync'),
    'application:show-contacts'() {
      windowManager.ensureWindow(CONTACTS_WINDOW);
      application.tellMainWindow('run-contact-sync');
    },
    'application:show-tasks'() {
      windowManager.ensureWindow(TASKS_WINDOW);
      // Tasks lie in calendars.
      application.tellMainWindow('run-calendar-sync');
    },
    'application:add-identity': () => openSetup(localized('Welcome to Quenby'), {}),
    'application:add-account': ({
      existingAccountJSON,
      o365SharedMailbox,
    }: AddAccountRequest = {}) =>
      openSetup(localized('Add Account'), {
        addingAccount: true,
        existingAccountJSON: existingAccountJSON && withoutSecrets(existingAccountJSON),
        o365SharedMailbox,
      }),
    'application:check-for-update': () => autoUpdateManager.check(),
    'application:install-update': () => autoUpdateManager.install(),
    'application:view-help': () => openHelp('index'),
    'application:view-getting-started': () => openHelp('first-steps'),
    'application:contact-support'() {
      if (SUPPORT_ADDRESS) shell.openExternal(SUPPORT_ADDRESS).catch(application.reportError);
    },
    'application:view-license': () => openPage('all_licenses'),
    async 'application:toggle-dev'() {
      if (!options.isDeveloperBuild) return;
      const args = process.argv.slice(2);
      const others = args.filter(arg => arg !== '--dev');
      const begins = others.length === args.length;
      if (begins && !(await wantsOtherSettings(host.dialogs))) return;
      application.relaunch(begins ? [...args, '--dev'] : others);
      host.quit();
    },
    'application:inspect'() {
      if (options.isDeveloperBuild) windowManager.focusedWindow()?.toggleDevTools();
    },
    'application:minimize': () => windowManager.focusedWindow()?.minimize(),
    'application:zoom'() {
      const window = windowManager.focusedWindow()?.hostWindow;
      if (window?.state.isMaximized) window.unmaximize();
      else window?.maximize();
    },
  };
  for (const [command, act] of Object.entries(commands)) application.on(command, act);
}

/** A page's settings may end up in a log. Account setup asks for the secrets itself. */
function withoutSecrets(account: NonNullable<AddAccountRequest['existingAccountJSON']>) {
  const { imap_password, smtp_password, refresh_token, ...settings } = account.settings ?? {};
  return { ...account, settings };
}

/** Whoever chose it without knowing would think that all accounts are lost. */
async function wantsOtherSettings(dialogs: HostDialogs): Promise<boolean> {
  const { response } = await dialogs.messageBox({
    type: 'question',
    message: localized('Start Quenby with debug settings?'),
    detail: localized(
      'They are kept apart from yours, so it begins without accounts. To come back, quit Quenby and start it as usual.',
    ),
    buttons: [localized('Cancel'), localized('Run with Debug Flags')],
    cancelId: 0,
  });
  return response === 1;
}
