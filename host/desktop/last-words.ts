import { DesktopBus } from './desktop-bus';
import { Notifications } from './notifications';

const nothing = () => {};
const NO_EVENTS = {
  clicked: nothing,
  closed: nothing,
  replied: nothing,
  pressed: nothing,
  failed: nothing,
};

/**
 * Tells by a notification why the program ends, also when it has not come far enough for anything else.
 * Resolves with whether the desktop shows it.
 */
export async function showLastWords(title: string, body: string): Promise<boolean> {
  const bus = new DesktopBus(nothing);
  const notifications = new Notifications(bus, '', () => '');
  bus.open();
  const news = { title, body, urgency: 'critical', outlivesProgram: true } as const;
  const shown = await notifications.show(news, NO_EVENTS).catch(() => null);
  bus.close();
  return shown !== null;
}
