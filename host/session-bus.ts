import type { EventEmitter } from 'node:events';
import { connect, type Socket } from 'node:net';
import * as library from '@homebridge/dbus-native';

const dbus = library as unknown as DbusLibrary;

/** One call to an object on the bus. `body` is laid out as `signature` says. */
export interface BusCall {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  readonly signature?: string;
  readonly body?: readonly unknown[];
}

export interface BusSignal {
  readonly sender?: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  readonly body: readonly unknown[];
}

/** A value with its own type, as the bus wants it where a signature says "v". */
export type Variant = readonly [signature: string, value: unknown];

const BUS = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
} as const;

/**
 * Our connection to the desktop's session bus: the secret service, the file manager and the
 * notifications are reached through it. The library speaks the protocol; this adds what it leaves
 * open, an end to every call when nobody answers or the bus goes away.
 */
export class SessionBus {
  private readonly bus: LibraryBus;
  private readonly pending = new Set<(error: Error) => void>();
  private closed: Error | null = null;

  private constructor(private readonly stream: Socket) {
    this.bus = dbus.createClient({ stream });
    this.bus.connection.on('error', (error: Error) => this.end(error));
    stream.on('close', () => this.end(new Error('The session bus closed the connection')));
  }

  /** Rejects when there is no session bus. */
  static async connect(
    address: string | undefined = process.env.DBUS_SESSION_BUS_ADDRESS,
  ): Promise<SessionBus> {
    return new SessionBus(await openSocket(address || defaultAddress()));
  }

  get isClosed(): boolean {
    return this.closed !== null;
  }

  /** Resolves with the values of the answer. Without a limit it waits as long as the bus lives. */
  call(message: BusCall, limitMs?: number): Promise<unknown[]> {
    const what = `${message.interface}.${message.member}`;
    return new Promise((resolve, reject) => {
      if (this.closed) return reject(this.closed);
      const timer =
        limitMs === undefined
          ? undefined
          : setTimeout(
              () => fail(new Error(`${what} did not answer within ${limitMs} ms`)),
              limitMs,
            );
      const settle = () => {
        clearTimeout(timer);
        this.pending.delete(fail);
      };
      const fail = (error: Error) => {
        settle();
        reject(error);
      };
      this.pending.add(fail);
      this.bus.invoke({ ...message }, (error, ...values) => {
        if (error) return fail(new BusError(what, error.name ?? '', String(error.message)));
        settle();
        resolve(values);
      });
    });
  }

  async hasOwner(name: string, limitMs?: number): Promise<boolean> {
    const [owned] = await this.call(
      { ...BUS, member: 'NameHasOwner', signature: 's', body: [name] },
      limitMs,
    );
    return owned === true;
  }

  /** Returns the function that ends the subscription. */
  async onSignal(
    match: Pick<BusSignal, 'interface'> & Partial<Pick<BusSignal, 'path' | 'member'>>,
    listener: (signal: BusSignal) => void,
  ): Promise<() => void> {
    const rule = Object.entries({ type: 'signal', ...match })
      .map(([key, value]) => `${key}='${value}'`)
      .join(',');
    const hear = (message: LibraryMessage) => {
      if (message.type !== dbus.messageType.signal) return;
      if (message.interface !== match.interface) return;
      if (match.path && message.path !== match.path) return;
      if (match.member && message.member !== match.member) return;
      listener({ ...(message as BusSignal), body: message.body ?? [] });
    };
    this.bus.connection.on('message', hear);
    const subscription = { ...BUS, signature: 's', body: [rule] };
    await this.call({ ...subscription, member: 'AddMatch' });
    return () => {
      this.bus.connection.off('message', hear);
      if (!this.closed) this.call({ ...subscription, member: 'RemoveMatch' }).catch(() => {});
    };
  }

  /** Calls back when the program that goes by this name leaves the bus. */
  onOwnerLost(name: string, listener: () => void): Promise<() => void> {
    return this.onSignal({ interface: BUS.interface, member: 'NameOwnerChanged' }, ({ body }) => {
      const [changed, , newOwner] = body;
      if (changed === name && newOwner === '') listener();
    });
  }

  close(): void {
    this.end(new Error('The connection to the session bus is closed'));
  }

  private end(error: Error): void {
    this.closed ??= error;
    this.stream.destroy();
    for (const fail of [...this.pending]) fail(error);
  }
}

/** The called object answered with an error; `busName` is its name on the bus. */
export class BusError extends Error {
  constructor(
    call: string,
    readonly busName: string,
    text: string,
  ) {
    super(`${call} failed: ${text || busName}`);
  }
}

function defaultAddress(): string {
  const runtimeDir = process.env.XDG_RUNTIME_DIR;
  if (!runtimeDir) throw new Error('This session has no message bus');
  return `unix:path=${runtimeDir}/bus`;
}

/** Tries the addresses in their order; a bus may list several. */
async function openSocket(addresses: string): Promise<Socket> {
  let failure: unknown = new Error(`No usable bus address in "${addresses}"`);
  for (const address of addresses.split(';')) {
    const path = socketPath(address);
    if (path === null) continue;
    try {
      return await connected(connect(path));
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

function socketPath(address: string): string | null {
  const [family, text = ''] = address.split(/:(.*)/s);
  if (family !== 'unix') return null;
  const fields = new Map(
    text.split(',').map(field => field.split(/=(.*)/s) as [string, string | undefined]),
  );
  const path = fields.get('path');
  if (path) return decodeURIComponent(path);
  const abstract = fields.get('abstract');
  return abstract ? `\0${decodeURIComponent(abstract)}` : null;
}

function connected(socket: Socket): Promise<Socket> {
  return new Promise((resolve, reject) => {
    socket.once('error', reject);
    socket.once('connect', () => {
      socket.off('error', reject);
      resolve(socket);
    });
  });
}

/** What we use of the library; its own types leave most of it out. */
interface DbusLibrary {
  createClient(options: { stream: Socket }): LibraryBus;
  readonly messageType: { readonly signal: number };
}

interface LibraryBus {
  readonly connection: EventEmitter<{ message: [LibraryMessage]; error: [Error] }>;
  invoke(
    message: BusCall,
    callback: (error: { name?: string; message: string } | null, ...values: unknown[]) => void,
  ): void;
}

type LibraryMessage = Partial<BusSignal> & { readonly type: number };
