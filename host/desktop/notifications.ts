import type { HostNotifications, NotificationEvents, NotificationOptions } from '../contract';
import { BusError, type BusCall, type SessionBus, type Variant } from '../session-bus';
import type { DesktopBus } from './desktop-bus';

const SERVICE = 'org.freedesktop.Notifications';
const PATH = '/org/freedesktop/Notifications';
const PROPERTIES = 'org.freedesktop.DBus.Properties';
/** The bus may have to start the service first. */
const ANSWER_LIMIT_MS = 10_000;
const QUICK_ANSWER_MS = 2000;
/** Some services report a click after the closing that it brought about. */
const CLICK_AFTER_CLOSING_MS = 300;
const URGENCIES = { low: 0, normal: 1, critical: 2 };
const TIMES = { default: -1, never: 0 };
/** The key of the action that a click on the notification itself means. */
const CLICK = 'default';

/** No program on the bus shows notifications, and none can be started for it. */
const NO_SERVICE = /\.(ServiceUnknown|NameHasNoOwner|Spawn\.\w+)$/;

/** Shows notifications by whatever program the desktop has for them. */
export class Notifications implements HostNotifications {
  private readonly shown = new Map<number, NotificationEvents>();
  private capabilities: Promise<readonly string[]> | null = null;

  constructor(
    private readonly bus: DesktopBus,
    private readonly desktopName: string,
    /** What a click does, for services that write it beside the notification. */
    private readonly clickText: () => string,
  ) {
    bus.onConnect(connection => this.listen(connection));
  }

  async show(options: NotificationOptions, events: NotificationEvents) {
    const bus = await this.bus.current();
    if (!bus) return null;
    try {
      const id = await this.notify(bus, options);
      this.shown.set(id, events);
      return { close: () => void this.close(bus, id, ANSWER_LIMIT_MS) };
    } catch (error) {
      if (error instanceof BusError && NO_SERVICE.test(error.busName)) return null;
      throw error;
    }
  }

  /** For the end of the program: GNOME would keep them, and a click on one would do nothing. */
  async closeAll(): Promise<void> {
    const ids = [...this.shown.keys()];
    const bus = ids.length > 0 && (await this.bus.current());
    if (bus) await Promise.all(ids.map(id => this.close(bus, id, QUICK_ANSWER_MS)));
  }

  async isInhibited(): Promise<boolean | undefined> {
    const bus = await this.bus.current();
    try {
      const call = { ...request('Get', 'ss', [SERVICE, 'Inhibited']), interface: PROPERTIES };
      const [[, [value]]] = (await bus!.call(call, QUICK_ANSWER_MS)) as [[unknown, [unknown]]];
      return typeof value === 'boolean' ? value : undefined;
    } catch {
      return undefined; // most services don't know the question
    }
  }

  private async notify(bus: SessionBus, options: NotificationOptions): Promise<number> {
    const { title, body, icon, urgency, timeoutType = 'default', outlivesProgram } = options;
    const capabilities = await this.capabilitiesOf(bus);
    const hints: [string, Variant][] = [['suppress-sound', ['b', true]]];
    // A desktop may take all that it knows to be of one program away together with that program.
    if (!outlivesProgram) {
      hints.push(
        ['desktop-entry', ['s', this.desktopName.replace(/\.desktop$/, '')]],
        ['category', ['s', 'email.arrived']],
      );
    }
    if (urgency) hints.push(['urgency', ['y', URGENCIES[urgency]]]);
    const text = sendable(body);
    const [id] = await bus.call(
      request('Notify', 'susssasa{sv}i', [
        'Quenby',
        0, // takes the place of no other
        icon ?? '',
        sendable(title),
        // Strangers write these texts.
        capabilities.includes('body-markup') ? withoutMarkup(text) : text,
        capabilities.includes('actions') && !outlivesProgram ? [CLICK, this.clickText()] : [],
        hints,
        TIMES[timeoutType],
      ]),
      ANSWER_LIMIT_MS,
    );
    return id as number;
  }

  private capabilitiesOf(bus: SessionBus): Promise<readonly string[]> {
    this.capabilities ??= bus
      .call(request('GetCapabilities'), ANSWER_LIMIT_MS)
      .then(([names]) => names as string[]);
    this.capabilities.catch(() => (this.capabilities = null));
    return this.capabilities;
  }

  private async close(bus: SessionBus, id: number, limitMs: number): Promise<void> {
    if (!this.shown.has(id)) return;
    // It may have gone by itself meanwhile.
    await bus.call(request('CloseNotification', 'u', [id]), limitMs).catch(() => {});
  }

  private async listen(bus: SessionBus): Promise<void> {
    this.forgetAll();
    const signals = { interface: SERVICE, path: PATH };
    await bus.onSignal({ ...signals, member: 'ActionInvoked' }, ({ body: [id, key] }) => {
      if (key === CLICK) this.shown.get(id as number)?.clicked();
    });
    await bus.onSignal({ ...signals, member: 'NotificationClosed' }, ({ body: [id] }) => {
      setTimeout(() => this.forget(id as number), CLICK_AFTER_CLOSING_MS);
    });
    await bus.onOwnerChange(SERVICE, () => this.forgetAll());
  }

  /** Another service, perhaps with other abilities, knows nothing of what this one has shown. */
  private forgetAll(): void {
    this.capabilities = null;
    for (const id of [...this.shown.keys()]) this.forget(id);
  }

  private forget(id: number): void {
    const events = this.shown.get(id);
    this.shown.delete(id);
    events?.closed();
  }
}

function request(member: string, signature?: string, body?: readonly unknown[]): BusCall {
  return { destination: SERVICE, path: PATH, interface: SERVICE, member, signature, body };
}

/** The bus closes the connection over a text with a zero in it. */
function sendable(text: string): string {
  return text.replaceAll('\0', '');
}

function withoutMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
