import type { WindowOptions } from '../environment/load-settings';
import { localized } from '../intl';
import type { ScreenArea } from '../platform/host-page';

/** The windows of which there is one at most. Each has its type for a key. */
export const MAIN_WINDOW = 'default';
export const ONBOARDING_WINDOW = 'onboarding';
export const CALENDAR_WINDOW = 'calendar';
export const CONTACTS_WINDOW = 'contacts';
export const TASKS_WINDOW = 'tasks';
/** The type of the spare window, until it becomes another. */
export const EMPTY_WINDOW = 'emptyWindow';

/** How such a window looks when nothing else is asked for; nothing for any other key. */
export function coreWindowOptions(
  windowKey: string,
  screens: readonly ScreenArea[],
  initializeInBackground: boolean,
): WindowOptions {
  const common = { windowKey, windowType: windowKey };
  switch (windowKey) {
    case MAIN_WINDOW:
      return {
        ...common,
        title: localized('Message Viewer'),
        toolbar: true,
        neverClose: true,
        bootstrapScript: 'window-bootstrap',
        mainWindow: true,
        width: 900,
        height: 600,
        initializeInBackground,
      };
    case ONBOARDING_WINDOW:
      return {
        ...common,
        title: localized('Set up Account'),
        toolbar: false,
        frame: false,
        hidden: true,
        resizable: false,
        width: 900,
        height: 600,
      };
    case CALENDAR_WINDOW: {
      const { width, height } = screens.find(screen => screen.isPrimary)!.workArea;
      return {
        ...common,
        title: localized('Calendar Preview'),
        toolbar: true,
        width: Math.round(width * 0.75),
        height: Math.round(height * 0.75),
      };
    }
    case CONTACTS_WINDOW:
      return {
        ...common,
        title: localized('Contacts'),
        toolbar: true,
        hidden: true,
        width: 800,
        height: 500,
      };
    case TASKS_WINDOW:
      // The toolbar is left to the surroundings: without a frame it alone can move and close the window.
      return { ...common, title: localized('Tasks'), width: 720, height: 640 };
    default:
      return {};
  }
}
