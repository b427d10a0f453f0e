import { hub } from '../../global/hub';
import { deliverBrowserIpc, ipcBridge } from '../../platform/ipc';
import { openHelp } from '../../services/help-pages';
import { portalEmailURL } from '../../services/kestova-portal';
import { openWebLink } from './web-links';

/** What the desktop's main process does for keys and menus. The rest has no meaning in one page. */
const commands: Readonly<Record<string, () => void>> = {
  'application:new-message': () => deliverBrowserIpc('new-message'),
  // Mailboxes come from the hosted service.
  'application:add-account': () => openWebLink(portalEmailURL()),
  'application:open-preferences': () => deliverBrowserIpc('open-preferences'),
  'application:sync-calendars': () => deliverBrowserIpc('run-calendar-sync'),
  'application:show-calendar': () => showSheet('Calendar'),
  'application:show-contacts': () => showSheet('Contacts'),
  'application:show-tasks': () => showSheet('Tasks'),
  'application:view-help': () => openHelp('index'),
};

export function answerApplicationCommands(): void {
  ipcBridge.on('ipc-send:command', (_event, command: string) => commands[command]?.());
}

function showSheet(name: string) {
  const { Actions, WorkspaceStore } = hub();
  const sheet = WorkspaceStore.Sheet[name];
  if (sheet) Actions.selectRootSheet(sheet);
}
