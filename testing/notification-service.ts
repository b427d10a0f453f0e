/*
 * Plays the notification service of a Linux desktop on a D-Bus session bus and remembers what
 * programs ask it to show. `Notify` adds to the list that tests read as `shown`, while `click` and
 * `dismiss` act for the person and send the signals a program listens for. List and counter live
 * in the closure of `startNotificationService`, so they last as long as one service.
 */
import { SessionBus, type Variant } from '../host/session-bus';

/**
 * Serves as the name on the bus and as the name of the interface.
 */
const SERVICE = 'org.freedesktop.Notifications';
const PATH = '/org/freedesktop/Notifications';
const CLOSED_BY_PERSON = 2;
const CLOSED_BY_PROGRAM = 3;

export interface ShownNotification {
  readonly id: number;
  readonly icon: string;
  readonly title: string;
  readonly body: string;
  readonly actions: readonly string[];
  readonly hints: Readonly<Record<string, unknown>>;
  readonly timeout: number;
}

/** In place of the program with which a desktop shows notifications. */
export interface NotificationService {
  /** Those that are on the screen, in their order. */
  readonly shown: readonly ShownNotification[];
  /** Whether the person wants quiet. Without an answer the service doesn't know of such a thing. */
  isInhibited: boolean | undefined;
  /** As services do it: some report the closing first. */
  click(id: number, order?: 'click first' | 'closing first'): void;
  dismiss(id: number): void;
  stop(): void;
}

export async function startNotificationService(
  busAddress: string,
  { capabilities = ['body', 'body-markup', 'actions'] } = {},
): Promise<NotificationService> {
  const bus = await SessionBus.connect(busAddress);
  // Replaced on each change and never altered in place, so a list that a test has read earlier
  // stays as it was.
  let shown: ShownNotification[] = [];
  let lastId = 0;
  const tell = (member: string, signature: string, ...body: unknown[]) =>
    bus.signal({ path: PATH, interface: SERVICE, member, signature, body });
  // The list changes before the signal leaves, so whoever hears the signal finds the notification
  // gone. An unknown id leaves the list alone, but the signal is sent all the same.
  const close = (id: number, reason: number) => {
    shown = shown.filter(one => one.id !== id);
    tell('NotificationClosed', 'uu', id, reason);
  };
  const service: NotificationService = {
    // A getter, because a plain property would keep the first, empty list.
    get shown() {
      return shown;
    },
    isInhibited: undefined,
    click(id, order = 'click first') {
      if (order === 'closing first') close(id, CLOSED_BY_PERSON);
      tell('ActionInvoked', 'us', id, 'default');
      if (order === 'click first') close(id, CLOSED_BY_PERSON);
    },
    dismiss: id => close(id, CLOSED_BY_PERSON),
    stop: () => bus.close(),
  };
  bus.serve(PATH, {
    [SERVICE]: {
      // Worked out whenever it is asked for, so a test can change `isInhibited` while the service
      // runs.
      properties: (): Record<string, Variant> =>
        service.isInhibited === undefined ? {} : { Inhibited: ['b', service.isInhibited] },
      methods: {
        GetCapabilities: { answer: 'as', run: () => [capabilities] },
        CloseNotification: { run: id => close(id, CLOSED_BY_PROGRAM) },
        Notify: {
          answer: 'u',
          run(_program, _replaced, icon, title, body, actions, hints, timeout) {
            // The first id is 1, so 0 is never given out.
            const id = ++lastId;
            // Hints arrive as pairs of a name and a wrapped value: `['urgency', [x, [1]]]` becomes
            // `urgency: 1`, and `x` is dropped.
            const named = hints.map(([name, [, [value]]]: [string, [unknown, [unknown]]]) => [
              name,
              value,
            ]);
            const one = {
              id,
              icon,
              title,
              body,
              actions,
              hints: Object.fromEntries(named),
              timeout,
            };
            shown = [...shown, one];
            return [id];
          },
        },
      },
    },
  });
  // The name is taken last, so a program that sees it on the bus finds the methods already served.
  await bus.takeName(SERVICE);
  return service;
}
